import { createHash } from "node:crypto";
import { subscribe, unsubscribe } from "node:diagnostics_channel";
import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { performServerHandshake } from "node:http2";
import { request } from "node:https";
import { type AddressInfo, connect as connectTcp, type Socket } from "node:net";
import { Duplex, Readable } from "node:stream";
import { text } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import { setTimeout as delay } from "node:timers/promises";
import { connect, getCACertificates, setDefaultCACertificates, type TLSSocket } from "node:tls";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import WebSocket, { WebSocketServer } from "ws";
import { ConnectionRefusedError } from "../app/main/features/liveLinks/ConnectionRefusedError.ts";
import { openTunnel, type Tunnel } from "../app/main/features/liveLinks/openTunnel.ts";
import { tunnelProtocol } from "../app/node/tunnelProtocol.ts";
import { createCertificate } from "../app/main/sites/certificates/createCertificate.ts";
import { Relay } from "./Relay.ts";

const names = ["shop.localhost", "bakery.localhost"] as const;
const { certificate, key } = createCertificate([...names]);

let relay: Relay;
beforeAll(async () => {
  setDefaultCACertificates([...getCACertificates(), certificate]);
  relay = await Relay.start({ certificate, key, port: 0, host: "127.0.0.1" });
});
afterAll(() => relay[Symbol.asyncDispose]());

/** The site's own server. */
const site = createServer((received, response) => answer(received, response));
let answer: (received: IncomingMessage, response: ServerResponse) => unknown;
let port: number;
beforeAll(async () => {
  await once(site.listen(0, "127.0.0.1"), "listening");
  port = (site.address() as AddressInfo).port;
});
afterAll(() => {
  site.closeAllConnections();
  site.close();
});

/** Ends all links of a test. */
let wish: AbortController;
beforeEach(() => {
  wish = new AbortController();
  answer = (_received, response) => response.end("Fresh bread");
});
afterEach(() => wish.abort());

async function open(options: { name?: string; password?: string; port?: number } = {}): Promise<Tunnel> {
  const { name = "shop.localhost", password = "bread" } = options;
  const url = new URL(`https://${name}:${relay.port}`);
  const credentials = { username: "guest", password };
  return await openTunnel({ url, port, hostname: "shop.local", signal: wish.signal, ...credentials, ...options });
}

interface Visit {
  name?: string;
  password?: string;
  method?: string;
  headers?: Record<string, string>;
  body?: Readable;
}

async function visit(path: string, { name = "shop.localhost", password = "bread", method, headers, body }: Visit = {}) {
  const address = { host: "127.0.0.1", port: relay.port, servername: name, path };
  const auth = password && `guest:${password}`;
  const sent = request({ ...address, method, auth, headers: { host: name, ...headers }, agent: false });
  // Whoever breaks off an upload may have answered before.
  sent.on("error", () => undefined);
  if (body) body.pipe(sent);
  else sent.end();
  const [response] = (await once(sent, "response")) as [IncomingMessage];
  return response;
}

const getStatus = async (options?: Visit) => (await visit("/", options)).resume().statusCode;

test("visitors with the password get the site's pages, until the link ends", async () => {
  const tunnel = await open();
  let received: IncomingMessage | undefined;
  answer = (request, response) => {
    received = request;
    response.setHeader("set-cookie", ["a=1; Domain=shop.local; Path=/", "b=2"]);
    response.end(request.url);
  };
  const page = await visit("/hours/?day=1", { headers: { "x-forwarded-for": "1.2.3.4", "orvel-live-link": "evil" } });
  expect([page.statusCode, page.headers["set-cookie"], await text(page)]).toEqual([
    200,
    ["a=1; Path=/", "b=2"],
    "/hours/?day=1",
  ]);
  expect(received!.headers).toMatchObject({
    host: "shop.local",
    "orvel-live-link": `shop.localhost:${relay.port}`,
    "x-forwarded-for": "127.0.0.1",
    "x-forwarded-proto": "https",
  });
  expect(received!.headers).not.toHaveProperty("authorization");

  expect(await getStatus({ password: "" })).toBe(401);
  expect(await getStatus({ password: "cake" })).toBe(401);
  expect(await getStatus({ name: "bakery.localhost" })).toBe(404);
  wish.abort();
  expect(await tunnel.ended).toBe("closed");
  await expect.poll(() => getStatus()).toBe(404);
});

test("redirects of the site lead to the public address, others stay", async () => {
  await open();
  answer = ({ url }, response) => response.writeHead(302, { location: decodeURIComponent(url!.slice(1)) }).end();
  const follow = async (location: string) =>
    (await visit(`/${encodeURIComponent(location)}`)).resume().headers.location;
  const origin = `https://shop.localhost:${relay.port}`;
  expect(await follow("http://shop.local/wp-admin/?a=1")).toBe(`${origin}/wp-admin/?a=1`);
  expect(await follow(`https://shop.local:${port}`)).toBe(origin);
  expect(await follow("/cart/")).toBe("/cart/");
  expect(await follow("https://shop.local.example/")).toBe("https://shop.local.example/");
});

test("100 MB go up and down, and others don't wait for somebody slow", async () => {
  await open();
  answer = (request, response) => (request.method === "GET" ? response.end("Fresh bread") : request.pipe(response));
  const content = Array.from({ length: 100 }, (_, index) => Buffer.alloc(1024 * 1024, `Fresh bread ${index}! `));
  const response = await visit("/", { method: "POST", body: Readable.from(content) });
  // By now, all that can be on its way is.
  await delay(200);
  expect(await text(await visit("/"))).toBe("Fresh bread");
  const hash = createHash("sha1");
  await pipeline(response, hash);
  expect(hash.digest("hex")).toBe(createHash("sha1").update(Buffer.concat(content)).digest("hex"));
});

test.each([
  ["the site", "GET", (response: ServerResponse) => response.destroy()],
  ["the site during an upload", "POST", (response: ServerResponse) => response.destroy()],
  ["the end of the link", "GET", () => wish.abort()],
])("an answer that %s breaks off does so for the visitor", async (_by, method, breakOff) => {
  await open();
  answer = (request, response) => {
    request.resume();
    response.write("Fresh");
    setTimeout(() => breakOff(response), 50);
  };
  const endless = new Readable({ read: () => void endless.push(Buffer.alloc(65_536)) });
  await expect(text(await visit("/", { method, ...(method === "POST" && { body: endless }) }))).rejects.toThrow(
    /aborted|ECONNRESET/,
  );
});

test("an upload that the visitor breaks off never seems to be complete", async () => {
  await open();
  const { promise: outcome, resolve } = Promise.withResolvers<string>();
  const address = { host: "127.0.0.1", port: relay.port, servername: "shop.localhost" };
  const headers = { host: "shop.localhost" };
  const sent = request({ ...address, method: "POST", auth: "guest:bread", headers }).on("error", () => undefined);
  answer = (received) => {
    received.on("end", () => resolve("complete")).on("error", () => resolve("broken off"));
    received.once("data", () => sent.destroy());
  };
  sent.write("Fresh");
  expect(await outcome).toBe("broken off");
});

test("WebSockets pass, and others than these are pages", async () => {
  await open();
  const server = new WebSocketServer({ noServer: true });
  site.on("upgrade", (request, socket, head) => {
    if (request.url !== "/socket") return socket.end("HTTP/1.1 403 Forbidden\r\n\r\n");
    server.handleUpgrade(request, socket, head, (client) => client.on("message", (data) => client.send(data)));
  });
  const connectTo = (path: string, password = "bread") => {
    const headers = { host: "shop.localhost" };
    return new WebSocket(`wss://127.0.0.1:${relay.port}${path}`, {
      auth: `guest:${password}`,
      headers,
      rejectUnauthorized: false,
    });
  };
  const client = connectTo("/socket");
  await once(client, "open");
  client.send("x".repeat(100_000));
  const [data] = (await once(client, "message")) as [Buffer];
  expect(data).toHaveLength(100_000);
  const [refused] = (await once(connectTo("/other"), "error")) as [Error];
  expect(refused.message).toContain("403");
  const [unknown] = (await once(connectTo("/socket", "cake"), "error")) as [Error];
  expect(unknown.message).toContain("401");
  expect(await getStatus({ headers: { connection: "Upgrade", upgrade: "h2c" } })).toBe(200);

  wish.abort();
  await once(client, "close");
});

test("only who has the password takes over a name, and the earlier tunnel is told", async () => {
  const first = await open();
  await expect(open({ password: "cake" })).rejects.toThrow(ConnectionRefusedError);
  expect(await getStatus()).toBe(200);
  await open();
  expect(await first.ended).toBe("remoteShutdown");
  expect(await getStatus()).toBe(200);
  const authorization = `Authorization: Basic ${btoa("guest:bread")}`;
  const upgrade = ["Connection: Upgrade", `Upgrade: ${tunnelProtocol}`, "", ""];
  expect(await sendRaw("GET / HTTP/1.1", "Host: other.localhost", authorization, ...upgrade)).toContain("HTTP/1.1 421");
  await expect(open({ password: "" })).rejects.toThrow(ConnectionRefusedError);
});

test("a site that answers nonsense does not leave its visitors waiting", async () => {
  await open();
  answer = (_request, response) => response.writeHead(999).end();
  expect(await getStatus()).toBe(502);
});

test("the tunnel tells when the site's server is gone", async () => {
  const tunnel = await open({ port: 9 });
  expect(await getStatus()).toBe(502);
  expect(await tunnel.ended).toBe("localError");
});

test("headers arrive as they were sent, whatever is in them", async () => {
  await open();
  const name = Buffer.from("Käse 🧀.pdf").toString("latin1");
  answer = ({ headers }, response) => {
    response.writeHead(200, { "x-name": headers["x-name"], trailer: "x-sum" }).end();
  };
  const page = await visit("/", { headers: { "x-name": name } });
  expect(page.resume().headers["x-name"]).toBe(name);
});

test("visitors who leave just before their answer harm nobody", async () => {
  await open();
  let visitor: ServerResponse | undefined;
  const onVisitor = (event: unknown) => (visitor ??= (event as { response: ServerResponse }).response);
  // Right after this, the relay hears of the answer.
  const onAnswer = () => visitor!.destroy();
  subscribe("http.server.request.start", onVisitor);
  subscribe("http2.client.stream.finish", onAnswer);
  await expect(getStatus()).rejects.toThrow("hang up");
  unsubscribe("http.server.request.start", onVisitor);
  unsubscribe("http2.client.stream.finish", onAnswer);
  expect(await getStatus()).toBe(200);
});

test("an application that answers nonsense harms only itself", async () => {
  const headers = { host: "bakery.localhost", connection: "Upgrade", upgrade: tunnelProtocol };
  const address = { host: "127.0.0.1", port: relay.port, servername: "bakery.localhost" };
  const sent = request({ ...address, headers, auth: "guest:bread" }).end();
  const [, socket] = (await once(sent, "upgrade")) as [IncomingMessage, TLSSocket];
  const session = performServerHandshake(socket);
  // Such a header needs an answer without a length.
  session.on("stream", (stream) => stream.respond({ trailer: "x-sum", "content-length": 5 }));
  await expect(getStatus({ name: "bakery.localhost" })).rejects.toThrow("hang up");
  session.destroy();
});

/** Sends exactly this, and returns all that comes back. */
async function sendRaw(...lines: string[]): Promise<string> {
  const socket: TLSSocket = connect({ host: "127.0.0.1", port: relay.port, servername: "shop.localhost" });
  socket.write(lines.join("\r\n"));
  return await text(socket);
}

test.each(["", "jam"])(
  'a visitor who announces trailers gets an answer, also with the content "%s"',
  async (content) => {
    await open();
    const headers = [`Authorization: Basic ${btoa("guest:bread")}`, "Connection: close", "Trailer: x-sum"];
    const length = `Content-Length: ${content.length}`;
    const answer = await sendRaw("POST / HTTP/1.1", "Host: shop.localhost", ...headers, length, "", content);
    expect(answer).toContain("Fresh bread");
  },
);

test("what a visitor sends stays one request", async () => {
  await open();
  const seen: string[] = [];
  answer = async (request, response) => {
    seen.push(`${request.method} ${request.url} ${await text(request)}`);
    response.end();
  };
  const smuggled = "GET /smuggled HTTP/1.1\r\nHost: shop.local\r\n\r\n";
  const authorization = `Authorization: Basic ${btoa("guest:bread")}`;
  const start = ["GET / HTTP/1.1", "Host: shop.localhost", authorization, "Connection: close, Content-Length"];
  const size = smuggled.length.toString(16);
  await sendRaw(...start, "Transfer-Encoding: chunked", "", size, smuggled, "0", "", "");
  await sendRaw(...start, `Content-Length: ${smuggled.length}`, "", smuggled);
  expect(seen).toEqual([`GET / ${smuggled}`, `GET / ${smuggled}`]);
  const both = ["Content-Length: 5", "Transfer-Encoding: chunked", "", "0", "", smuggled];
  expect(await sendRaw(...start, ...both)).toContain("400 Bad Request");
  expect(await sendRaw("GET http://bakery.localhost/ HTTP/1.1", ...start.slice(1), "", "")).toContain(
    "400 Bad Request",
  );
  expect(seen).toHaveLength(2);
});

test("a visitor who is refused and never hangs up does not keep the line", async () => {
  let line: Socket | undefined;
  const onLine = (event: unknown) => ({ socket: line } = event as { socket: Socket });
  subscribe("net.server.socket", onLine);
  const socket = connectTcp({ host: "127.0.0.1", port: relay.port, allowHalfOpen: true });
  let isSilent = false;
  const write = (chunk: Buffer, _encoding: string, done: () => void) => (isSilent ? done() : socket.write(chunk, done));
  const visitor = new Duplex({ read: () => {}, write });
  socket.on("data", (chunk) => visitor.push(chunk));
  const secure = connect({ socket: visitor, servername: "shop.localhost" });
  secure.write("GET / HTTP/1.1\r\nHost: shop.localhost\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n");
  const [answer] = (await once(secure, "data")) as [Buffer];
  isSilent = true;
  unsubscribe("net.server.socket", onLine);
  expect(answer.toString()).toContain("404 Not Found");
  await expect.poll(() => line!.destroyed).toBe(true);
  socket.destroy();
});

test("the relay ends at once, also while strangers are silent", async () => {
  const other = await Relay.start({ certificate, key, port: 0, host: "127.0.0.1" });
  const stranger = connectTcp(other.port, "127.0.0.1").on("error", () => undefined);
  await once(stranger, "connect");
  // The relay has got its line before this visitor's answer.
  await once(request({ host: "127.0.0.1", port: other.port, servername: "shop.localhost" }).end(), "response");
  await expect(other[Symbol.asyncDispose]()).resolves.toBeUndefined();
}, 5000);

test("a page that signs in to the site by other means does not lock its visitor out", async () => {
  await open();
  const headers = { authorization: "Bearer jam" };
  for (let count = 0; count < 30; count++) expect(await getStatus({ password: "", headers })).toBe(401);
  expect(await getStatus()).toBe(200);
});

test("passwords can't be guessed by trying", async () => {
  await open();
  for (let count = 0; count < 30; count++) await getStatus({ password: `cake${count}` });
  expect(await getStatus()).toBe(429);
});
