import { createServer, type Server } from "node:net";
import { SocketReader } from "./SocketReader.ts";

/** Who was named to the server, which need not be whom the mail names. */
export interface Envelope {
  from: string;
  recipients: string[];
}

type Deliver = (mail: Buffer, envelope: Envelope) => Promise<void>;

const maxMailBytes = 100 * 1024 * 1024;
const maxCommandBytes = 4096;
const maxRecipients = 1000;
const idleTimeMs = 5 * 60_000;

/** An SMTP server that takes every mail, whoever it is for. */
export function createMailReceiver(deliver: Deliver): Server {
  // A client may have said all, and closed its side, before it has read our replies.
  return createServer({ allowHalfOpen: true }, (socket) => {
    // Whoever hangs up in the middle of a mail has sent none.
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
    // A web page could send mails by a form, whose address can be as long as it likes.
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
        // The mail may name its recipients itself.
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

/** Gives the reply. */
async function receiveMail(reader: SocketReader, envelope: Envelope, deliver: Deliver): Promise<string> {
  // So that the end is also found when no line comes before it.
  reader.putBack("\r\n");
  const data = await reader.readUntil("\r\n.\r\n", maxMailBytes);
  if (data === undefined) throw new Error("The client has hung up.");
  if (data === null) return "552 The mail is too large";
  // A dot that begins a line was sent twice.
  const lines = data.toString("latin1").replaceAll("\r\n..", "\r\n.").slice(2);
  try {
    await deliver(Buffer.from(`${lines}\r\n`, "latin1"), envelope);
    return "250 OK";
  } catch (error) {
    process.stderr.write(`A mail could not be kept: ${String(error)}\n`);
    return "451 The mail could not be kept";
  }
}
