import { once } from "node:events";
import { mkdirSync, writeFileSync } from "node:fs";
import { request, type IncomingMessage } from "node:http";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { WebSocket } from "ws";
import { maxMessageBytes } from "../protocol.ts";
import { startApplication, type TestApplication } from "../testing/startApplication.ts";
import { createTemporaryFolder } from "../testing/temporaryFolder.ts";

interface Ask {
  method?: string;
  headers?: Record<string, string>;
  body?: string | Buffer;
}

/** Used instead of `fetch`, which sets `Host` and `Origin` itself. */
async function ask(address: string, { method = "GET", headers = {}, body }: Ask = {}) {
  const sent = request(address, { method, headers });
  // The server may answer and close the connection before the whole body is sent.
  sent.on("error", () => undefined);
  sent.end(body);
  const [response] = (await once(sent, "response")) as [IncomingMessage];
  const chunks = await response.toArray();
  return { status: response.statusCode, headers: response.headers, text: Buffer.concat(chunks).toString() };
}

let application: TestApplication;
let origin: string;
let cookies: string[];
/** The address of each window's pages. */
let places: string[];

async function openWindow(): Promise<string> {
  await application.run((shell) => {
    shell.windows.open({ page: "app", title: "Test", width: 800, height: 600, backgroundColor: "white" });
  });
  const opened = await ask(await application.nextAddress());
  expect(opened).toMatchObject({ status: 303, headers: { location: expect.stringMatching(/^\/w\/\w+\/app\.html$/) } });
  return opened.headers["set-cookie"]?.[0]?.split(";")[0] ?? "";
}

beforeEach(async () => {
  const folder = createTemporaryFolder();
  const pagesPath = join(folder, "pages");
  mkdirSync(pagesPath);
  writeFileSync(join(pagesPath, "app.html"), "<!doctype html><html><head></head><body></body></html>");
  writeFileSync(join(folder, "secret.txt"), "secret");
  application = await startApplication({ pagesPath, env: { ORVEL_WINDOWS: "address" } });
  cookies = [await openWindow(), await openWindow()];
  places = application.output.match(/http:[^"]+\/w\/\w+/g)!;
  origin = new URL(places[0]!).origin;
  await application.run((shell) => shell.messages.on("now", (event) => (event!.returnValue = "answer")));
});

function syncMessage(page = 1) {
  return JSON.stringify({ page, sentCount: 0, unsent: [], ask: { type: "send", channel: "now", args: [] } });
}

test("refuses whoever is not its window, and goes on answering the windows", async () => {
  const page = `${places[0]}/app.html`;
  const sync = `${places[0]}/sync`;
  const [cookie = "", otherCookie = ""] = cookies;
  const own = { cookie, origin };
  expect((await ask(page, { headers: { cookie } })).status).toBe(200);

  const refused: [number, string, Ask][] = [
    [403, page, { headers: { cookie, host: "evil.example" } }],
    [403, page, { headers: { cookie, host: new URL(origin).host.replace("127.0.0.1", "localhost") } }],
    [401, page, {}],
    [401, page, { headers: { cookie: otherCookie } }],
    [401, page, { headers: { cookie: `${cookie}x` } }],
    [401, application.output.match(/http:[^"]+/)?.[0] ?? "", {}],
    // Browsers send the cookie to other ports too if the path is the same, so the path must not be guessable.
    [404, `${origin}/w/1/app.html`, { headers: { cookie } }],
    [404, `${origin}/`, {}],
    [404, `${places[0]}/..%2fsecret.txt`, { headers: { cookie } }],
    [404, `${places[0]}/%00`, { headers: { cookie } }],
    [405, page, { method: "DELETE", headers: { cookie } }],
    [403, sync, { method: "POST", headers: { cookie }, body: syncMessage() }],
    [403, sync, { method: "POST", headers: { cookie, origin: "http://evil.example" }, body: syncMessage() }],
    [403, sync, { method: "POST", headers: { cookie, origin: `${origin}0` }, body: syncMessage() }],
    [400, sync, { method: "POST", headers: own, body: "no JSON" }],
    [413, sync, { method: "POST", headers: own, body: Buffer.alloc(maxMessageBytes + 1, " ") }],
    [
      413,
      sync,
      { method: "POST", headers: { ...own, "transfer-encoding": "chunked" }, body: Buffer.alloc(maxMessageBytes + 1) },
    ],
  ];
  for (const [status, address, options] of refused) {
    expect([address, options.headers, (await ask(address, options)).status]).toEqual([
      address,
      options.headers,
      status,
    ]);
  }

  const answer = await ask(sync, { method: "POST", headers: own, body: syncMessage() });
  expect(answer).toMatchObject({ status: 200, text: '{"value":"answer"}' });
});

test("tells a page that waits when its answer can't be sent", async () => {
  await application.run((shell) => shell.messages.on("now", (event) => (event!.returnValue = 1n)));
  const headers = { cookie: cookies[0]!, origin };
  await ask(`${places[0]}/app.html`, { headers });
  const answer = await ask(`${places[0]}/sync`, { method: "POST", headers, body: syncMessage() });
  expect(answer).toMatchObject({ status: 500, text: expect.stringContaining("BigInt") });
});

async function connect(window: number, headers: Record<string, string>) {
  const socket = new WebSocket(`${places[window - 1]!.replace("http", "ws")}/socket?page=1&sent=0&received=0`, {
    headers,
  });
  const outcome = await Promise.race([
    once(socket, "open").then(() => 101),
    once(socket, "unexpected-response").then(([, response]) => (response as { statusCode: number }).statusCode),
  ]);
  return { socket, outcome };
}

test("ends only the connection that brings what is no message", async () => {
  const [cookie = "", otherCookie = ""] = cookies;
  expect((await connect(1, { cookie })).outcome).toBe(403);
  expect((await connect(1, { cookie, origin: "http://evil.example" })).outcome).toBe(403);
  expect((await connect(1, { cookie: otherCookie, origin })).outcome).toBe(401);

  const { socket: other } = await connect(2, { cookie: otherCookie, origin });
  const bad: [string | Buffer, number][] = [
    ["no JSON", 1007],
    ['{"type":"unknown"}', 1007],
    [Buffer.alloc(maxMessageBytes + 1, " ").toString(), 1009],
  ];
  for (const [message, code] of bad) {
    const { socket } = await connect(1, { cookie, origin });
    socket.on("error", () => undefined);
    socket.send(message);
    expect((await once(socket, "close"))[0]).toBe(code);
  }

  await application.run((shell) => shell.messages.handle("double", (_event, value: number) => value * 2));
  other.send(JSON.stringify({ type: "invoke", id: 1, channel: "double", args: [4] }));
  const [answer] = (await once(other, "message")) as [Buffer];
  expect(JSON.parse(answer.toString())).toEqual({ type: "answer", id: 1, value: 8 });
});
