import { createServer, type Server } from "node:net";
import { isOwnClient } from "../../../app/node/isOwnClient.ts";
import { SocketReader } from "./SocketReader.ts";

/** The sender and recipients that the server was told. The mail itself may name others. */
export interface Envelope {
  from: string;
  recipients: string[];
}

type Deliver = (mail: Buffer, envelope: Envelope) => Promise<void>;

const maxMailBytes = 100 * 1024 * 1024;
const maxCommandBytes = 4096;
const maxRecipients = 1000;
const idleTimeMs = 5 * 60_000;

/** An SMTP server that accepts every mail, whoever it is for. */
export function createMailReceiver(deliver: Deliver): Server {
  // A client may send everything and close its side before it reads our replies.
  return createServer({ allowHalfOpen: true }, (socket) => {
    // Others could push out the site's own mails.
    if (!isOwnClient(socket)) return void socket.destroy();
    // If a client hangs up in the middle of a mail, the mail is dropped.
    socket.on("error", () => socket.destroy());
    socket.setTimeout(idleTimeMs, () => socket.destroy());
    const reader = new SocketReader(socket);
    serveClient(reader, (line) => socket.write(`${line}\r\n`), deliver).then(
      () => socket.end(),
      () => socket.destroy(),
    );
  });
}

async function serveClient(reader: SocketReader, reply: (line: string) => void, deliver: Deliver): Promise<void> {
  let envelope: Envelope | undefined;
  reply("220 localhost ESMTP");
  for (let isFirst = true; ; isFirst = false) {
    const line = await reader.readUntil("\n", maxCommandBytes);
    if (line === undefined) return;
    const command = line?.toString().trim() ?? "";
    // A web page could send mails by posting a form to this port. The first line is then an HTTP request of any length.
    if (isFirst && (line === null || / HTTP\/[\d.]+$/.test(command))) throw new Error("This is a browser.");
    const [, address = ""] = /:\s*<?([^>\s]*)/.exec(command) ?? [];
    switch (command.slice(0, 4).toUpperCase()) {
      case "EHLO":
        envelope = undefined;
        reply(`250-localhost\r\n250-SIZE ${maxMailBytes}\r\n250-8BITMIME\r\n250-SMTPUTF8\r\n250 PIPELINING`);
        break;
      case "HELO":
      case "RSET":
        envelope = undefined;
        reply("250 OK");
        break;
      case "NOOP":
        reply("250 OK");
        break;
      case "MAIL":
        envelope = { from: address, recipients: [] };
        reply("250 OK");
        break;
      case "RCPT":
        if (envelope && envelope.recipients.length < maxRecipients) {
          envelope.recipients.push(address);
          reply("250 OK");
        } else {
          reply(envelope ? "452 Too many recipients" : "503 MAIL comes first");
        }
        break;
      case "DATA":
        // No recipients are needed here, because the mail can name them itself.
        if (envelope) {
          reply("354 End the mail with a dot on a line of its own");
          reply(await receiveMail(reader, envelope, deliver));
          envelope = undefined;
        } else {
          reply("503 MAIL comes first");
        }
        break;
      case "QUIT":
        reply("221 Bye");
        return;
      default:
        reply("500 Unknown command");
    }
  }
}

/** Returns the reply for the client. */
async function receiveMail(reader: SocketReader, envelope: Envelope, deliver: Deliver): Promise<string> {
  // Add a line break, so that the end of an empty mail is found too.
  reader.putBack("\r\n");
  const data = await reader.readUntil("\r\n.\r\n", maxMailBytes);
  if (data === undefined) throw new Error("The client has hung up.");
  if (data === null) return "552 The mail is too large";
  // Lines that start with a dot were sent with a second one.
  const lines = data.toString("latin1").replaceAll("\r\n..", "\r\n.").slice(2);
  try {
    await deliver(Buffer.from(`${lines}\r\n`, "latin1"), envelope);
    return "250 OK";
  } catch (error) {
    process.stderr.write(`A mail could not be kept: ${String(error)}\n`);
    return "451 The mail could not be kept";
  }
}
