import { execFile, spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, readdir, rm, writeFile } from "node:fs/promises";
import { get, type IncomingMessage, type Server as HttpServer } from "node:http";
import { type AddressInfo, connect, type Server } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { promisify } from "node:util";
import { afterEach, beforeEach, expect, test } from "vitest";
import { isTakenByOthers } from "../../../app/node/isOwnClient.ts";
import { findFreePorts } from "../../../test/support/findFreePorts.ts";
import { canBecomeAnother, listenAsAnother } from "../../../test/support/listenAsAnother.ts";
import { createMailPages } from "./createMailPages.ts";
import { createMailReceiver } from "./createMailReceiver.ts";
import { MailStore } from "./MailStore.ts";
import type { MailSummary } from "./parseMail.ts";

let folder: string;
let store: MailStore;
let receiver: Server;
let pages: HttpServer;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "orvel-mails-"));
  store = await MailStore.open(folder);
  const [port] = await findFreePorts(1);
  receiver = createMailReceiver((mail, envelope) => store.add(mail, envelope)).listen(port, "127.0.0.1");
  pages = createMailPages(store).listen(0, "127.0.0.1");
  await Promise.all([once(receiver, "listening"), once(pages, "listening")]);
});
afterEach(async () => {
  receiver.close();
  pages.closeAllConnections();
  pages.close();
  await rm(folder, { recursive: true, force: true });
});

const portOf = (server: Server) => (server.address() as AddressInfo).port;
const ask = (path: string, method = "GET") => fetch(`http://localhost:${portOf(pages)}${path}`, { method });

function sendmail(mail: string, ...args: string[]): Promise<{ code: unknown; errors: string }> {
  const program = join(import.meta.dirname, "../bin/linux/mailpit");
  return new Promise((resolve) => {
    const child = execFile(program, ["sendmail", ...args], (error, _output, errors) =>
      resolve({ code: error ? (error.code ?? error.signal) : 0, errors }),
    );
    child.stdin!.on("error", () => {}).end(mail);
  });
}

test.each([
  {
    how: "WordPress does",
    args: ["-t", "-i", "-fshop@example.test"],
    mail: "To: Ann <ann@example.test>\nBcc: bob@example.test\nSubject: =?utf-8?q?Br=C3=B6tchen?=\n\n.hidden\n.\nGrüße\n",
    summary: {
      from: "shop@example.test",
      to: ["Ann <ann@example.test>"],
      bcc: ["bob@example.test"],
      subject: "Brötchen",
    },
    text: ".hidden\n.\nGrüße\n",
  },
  {
    how: "a script does",
    args: ["-oi", "-f", "shop@example.test", "ann@example.test"],
    mail: "From: Shop <shop@example.test>\r\nSubject: Bread\r\n\r\nFresh.",
    summary: { from: "Shop <shop@example.test>", to: [], bcc: ["ann@example.test"], subject: "Bread" },
    text: "Fresh.\n",
  },
])("sendmail takes a mail as $how", async ({ args, mail, summary, text }) => {
  const server = `--smtp-addr=127.0.0.1:${portOf(receiver)}`;
  expect(await sendmail(mail, server, ...args)).toEqual({ code: 0, errors: "" });
  const [received] = (await (await ask("/mails")).json()) as MailSummary[];
  expect(received).toMatchObject(summary);
  expect(await (await ask(`/mails/${received!.id}`)).json()).toMatchObject({ ...summary, text });
});

test("sendmail waits for a mail catcher that is still starting, and gives nobody else the mail", async () => {
  const { port } = receiver.address() as AddressInfo;
  receiver.close();
  const other = canBecomeAnother ? listenAsAnother(port) : undefined;
  const sending = sendmail("To: ann@example.test\n\nFresh.", "--smtp-addr", `127.0.0.1:${port}`);
  await delay(300);
  other?.[Symbol.dispose]();
  await expect.poll(() => isTakenByOthers(port)).toBe(false);
  receiver.listen(port, "127.0.0.1");
  expect(await sending).toEqual({ code: 0, errors: "" });
  expect(await (await ask("/mails")).json()).toHaveLength(1);
});

test("sendmail fails when the mail is not kept", async () => {
  const mail = "To: ann@example.test\n\nFresh.";
  const nobodyThere = await sendmail(mail, "--smtp-addr", "127.0.0.1:1");
  expect(nobodyThere).toEqual({ code: 69, errors: "Nothing takes mails at 127.0.0.1:1.\n" });
  await rm(folder, { recursive: true });
  const notWritten = await sendmail(mail, "--smtp-addr", `127.0.0.1:${portOf(receiver)}`);
  expect(notWritten).toEqual({ code: 69, errors: "The mail was not taken: 451 The mail could not be kept\n" });
});

/** Sends all lines at once and returns the replies. */
async function talk(...lines: string[]): Promise<string> {
  const socket = connect(portOf(receiver), "127.0.0.1").setEncoding("latin1");
  socket.end(lines.map((line) => `${line}\r\n`).join(""), "latin1");
  let replies = "";
  for await (const reply of socket) replies += reply;
  return replies;
}

const envelope = ["EHLO there", "MAIL FROM:<shop@example.test>", "RCPT TO:<ann@example.test>", "DATA"];
const nested = Array.from(
  { length: 400 },
  (_, depth) => `Content-Type: multipart/mixed; boundary=b${depth}\r\n\r\n--b${depth}`,
);

test.each([
  { what: "is none", lines: ["\0\xff\x80", "RCPT TO:<ann@example.test>", "DATA", "x".repeat(1_000_000)], mails: 0 },
  { what: "breaks off", lines: [...envelope, "Subject: Half", "", "A mail with"], mails: 0 },
  { what: "is empty", lines: [...envelope, "."], mails: 1 },
  { what: "is nested without end", lines: [...envelope, ...nested, "."], mails: 1 },
  { what: "names a part that is not there", lines: [...envelope, "Content-Type: multipart/mixed", "", "."], mails: 1 },
])("the mail catcher survives a mail that $what", async ({ lines, mails }) => {
  await talk(...lines);
  expect(store.list()).toHaveLength(mails);
  expect(await talk(...envelope, "Subject: Next", "", "Fresh.", ".", "QUIT")).toMatch(/250 OK\r\n221 Bye\r\n$/);
  for (const { id } of store.list()) expect((await ask(`/mails/${id}`)).status).toBe(200);
});

test.each(["/", `/?${"x".repeat(5000)}`])("a form of a web page can't send mails by way of %.9s", async (path) => {
  const page = [`POST ${path} HTTP/1.1`, "Host: 127.0.0.1", "", ...envelope, "Subject: Spam", "", ".", "QUIT"];
  await talk(...page).catch(() => undefined);
  expect(store.list()).toEqual([]);
  // The text of a mail may contain such a request.
  await talk(...envelope, "Subject: Request", "", "POST / HTTP/1.1", ".", "QUIT");
  expect(store.list()).toMatchObject([{ subject: "Request" }]);
});

test("the newest mails are kept, also for the next start, and can be deleted", async () => {
  const sender = { from: "shop@example.test", recipients: ["ann@example.test"] };
  for (let number = 1; number <= 502; number++) await store.add(Buffer.from(`Subject: ${number}\r\n\r\n`), sender);
  // The program was ended while it wrote this one.
  await writeFile(join(folder, "0-0.eml"), "Subject: Half");

  const reopened = await MailStore.open(folder);
  const subjects = reopened.list().map(({ subject }) => subject);
  expect([subjects.length, subjects[0], subjects.at(-1)]).toEqual([500, "502", "3"]);

  await ask(`/mails/${store.list()[0]!.id}`, "DELETE");
  expect(store.list()[0]!.subject).toBe("501");
  await ask("/mails", "DELETE");
  expect(await readdir(folder)).toEqual([]);
});

test("a mail's own page shows its pictures, runs nothing and hands out its attachments as files", async () => {
  const mail = `Content-Type: multipart/related; boundary=b

--b
Content-Type: text/html

<img src="cid:logo@shop"><script>alert(1)</script>
--b
Content-Type: image/png; name="Bäcker's logo.png"
Content-ID: <logo@shop>
Content-Transfer-Encoding: base64

iVBORw0KGgo=
--b--`;
  await store.add(Buffer.from(mail), { from: "", recipients: [] });
  const [{ id }] = store.list() as [MailSummary];
  const html = await ask(`/mails/${id}/html`);
  expect(html.headers.get("Content-Security-Policy")).toMatch(/^sandbox allow-popups [a-z-]+; default-src 'none'/);
  expect(await html.text()).toContain('<img src="data:image/png;base64,iVBORw0KGgo=">');
  const attachment = await ask(`/mails/${id}/attachments/0`);
  expect(attachment.headers.get("Content-Disposition")).toBe("attachment; filename*=UTF-8''B%C3%A4cker%27s%20logo.png");
  expect(Buffer.from(await attachment.arrayBuffer()).toString("base64")).toBe("iVBORw0KGgo=");
});

test("a page whose own name leads to this machine can't read the mails", async () => {
  const request = get({ port: portOf(pages), path: "/mails", headers: { Host: `attacker.test:${portOf(pages)}` } });
  const [response] = (await once(request, "response")) as [IncomingMessage];
  expect(response.statusCode).toBe(403);
});

test.runIf(canBecomeAnother)("other users of this machine can neither read, delete nor send mails", async () => {
  await store.add(Buffer.from("Subject: New password\r\n\r\n"), { from: "", recipients: [] });
  const port = portOf(pages);
  const asNobody = { uid: 65_534, gid: 65_534, cwd: "/" };
  const script = (method: string, end: string) => [
    "-c",
    `exec 3<>/dev/tcp/127.0.0.1/${port}
    printf '${method} /mails HTTP/1.1\r\nHost: localhost:${port}\r\nConnection: close\r\n\r\n' >&3; ${end}`,
  ];
  const { stdout } = await promisify(execFile)("/bin/bash", script("GET", "cat <&3"), asNobody);
  expect(stdout).toMatch(/^HTTP\/1.1 403/);
  // This client disconnects before its request is read.
  spawnSync("/bin/bash", script("DELETE", "exit"), asNobody);
  // They could also push out the site's own mails by very many.
  const mail = `exec 3<>/dev/tcp/127.0.0.1/${portOf(receiver)}; printf '${envelope.join(String.raw`\r\n`)}\r\n.\r\nQUIT\r\n' >&3; cat <&3`;
  await promisify(execFile)("/bin/bash", ["-c", mail], asNobody).catch(() => {});
  expect(await (await ask("/mails")).json()).toMatchObject([{ subject: "New password" }]);
});
