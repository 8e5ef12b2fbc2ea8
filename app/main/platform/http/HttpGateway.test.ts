/*
 * Runs the gateway against real servers on the local machine. `serve` starts them and replaces
 * `dns.lookup`, so that one invented host name leads to the IPv4 or the IPv6 server, depending on
 * the family that is asked for. Each server notes its family in `requests` before it answers, and
 * the tests read there which way a request went. The hooks give each test a gateway with no memory
 * of earlier failures, but the agents behind it are shared.
 */
import dns from "node:dns";
import { once } from "node:events";
import { createServer, type RequestListener, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { networkInterfaces } from "node:os";
import { text } from "node:stream/consumers";
import { gzipSync } from "node:zlib";
import { Agent } from "undici";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Logger } from "../../../shared/logging.ts";
import { Cache } from "./Cache.ts";
import { HttpGateway } from "./HttpGateway.ts";

const hasIpv6 = Object.values(networkInterfaces()).some((each) => each?.some(({ address }) => address === "::1"));
const log = vi.fn<(message: string, meta?: object) => void>();
const orvelLogger = { child: () => ({ debug: log, warn: log }) } as unknown as Logger;
const requests = vi.fn<(family: string, method: string, url: string) => void>();
let servers: Server[];
let gateway: HttpGateway;
let port: number;

/** Starts two servers on one port, one for IPv4 and one for IPv6. All host names lead to them. */
async function serve(ipv4: RequestListener, ipv6?: RequestListener): Promise<void> {
  const listen = async (host: string, answer: RequestListener) => {
    const server = createServer((request, response) => {
      requests(host === "::1" ? "IPv6" : "IPv4", request.method!, request.url!);
      answer(request, response);
    }).listen(port, host);
    servers.push(server);
    await once(server, "listening");
    port = (server.address() as AddressInfo).port;
  };
  // The first server gets port 0, so the system picks a free one. The second has to wait for it,
  // because it takes the same number on `::1`: a URL has only one port.
  await listen("127.0.0.1", ipv4);
  if (ipv6) await listen("::1", ipv6);
  // `familyAgents.ts` calls `lookup` on this same object, so it gets the replacement. Without an
  // IPv6 server, family 6 fails as for a host that has no such address.
  vi.spyOn(dns, "lookup").mockImplementation(((
    _host: string,
    { family }: dns.LookupOneOptions,
    callback: LookupEnd,
  ) => {
    if (family === 4) callback(null, "127.0.0.1", 4);
    else if (ipv6) callback(null, "::1", 6);
    else callback(Object.assign(new Error("no address"), { code: "ENOTFOUND" }), "", 0);
  }) as typeof dns.lookup);
}
type LookupEnd = (error: NodeJS.ErrnoException | null, address: string, family: number) => void;

/**
 * A function, because `port` is unknown until `serve` has run.
 */
const address = (path = "") => `http://orvel.test:${port}/${path}`;
const used = () => requests.mock.calls.map(([family]) => family);

beforeEach(() => {
  port = 0;
  servers = [];
  gateway = new HttpGateway({ cache: new Cache(), orvelLogger });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.clearAllMocks();
  // `close` alone would wait for requests that a test leaves unanswered.
  for (const server of servers) server.close().closeAllConnections();
});

test("a host without IPv6 is reached at once, and IPv6 stays in use", async () => {
  await serve((_, response) => response.end("here"));
  expect(await (await gateway.request(address())).text()).toBe("here");
  // The lookup falls back to IPv4 by itself, so the gateway sees no failure. It logs "retrying" in
  // the same step that starts its IPv4 period.
  expect(log.mock.calls.map(([message]) => message)).not.toContainEqual(expect.stringContaining("retrying"));
});

test.runIf(hasIpv6)("when IPv6 leads nowhere, IPv4 takes over for ten minutes", async () => {
  await serve(
    (_, response) => response.end(),
    () => {},
  );
  // Sockets need the other timers, so those stay real. `Date` has to move too, because the gateway
  // compares it with the end of its IPv4 period.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] });
  const probe = async () => {
    const asked = once(servers[1]!, "request");
    const response = gateway.request(address(), { timeout: 100_000 });
    // Once the request has arrived, the probe's timer is surely set. If the clock moved before
    // that, the probe would not end.
    await asked;
    vi.advanceTimersByTime(12_000);
    expect((await response).status).toBe(200);
  };
  await probe();
  // Counted from the start of the probe, the clock goes from 12,000 to 599,000, just before the
  // IPv4 period ends at 600,000. The 2000 below pass that limit.
  vi.advanceTimersByTime(10 * 60_000 - 13_000);
  await gateway.request(address());
  expect(used()).toEqual(["IPv6", "IPv4", "IPv4"]);
  vi.advanceTimersByTime(2000);
  await probe();
  expect(used().slice(3)).toEqual(["IPv6", "IPv4"]);
});

test.runIf(hasIpv6)("a host that refuses IPv6, or ends its connections, is asked over IPv4", async () => {
  await serve(
    (_, response) => response.end(),
    (request) => request.destroy(),
  );
  expect((await gateway.request(address())).ok).toBe(true);
  expect(used()).toEqual(["IPv6", "IPv4"]);
});

test("the time-out is for the headers, not for the body", async () => {
  await serve((request, response) => {
    if (request.url !== "/slow-body") return;
    // This sends the headers, so `fetch` resolves and the timer is cleared. The body ends after
    // 200 ms, beyond the limit of 100.
    response.write("first ");
    setTimeout(() => response.end("last"), 200);
  });
  // With the caller's own agent, there is no attempt over IPv6, which would have its own timeout.
  const agent = new Agent({ connect: { family: 4 } });
  await expect(gateway.request(address(), { agent, timeout: 50 })).rejects.toMatchObject({
    name: "TimeoutError",
    message: "The operation was aborted due to timeout",
  });
  const response = await gateway.request(address("slow-body"), { agent, timeout: 100 });
  expect(await response.text()).toBe("first last");
});

test("the caller's signal ends a request", async () => {
  await serve(() => {});
  // The `code` of this error is a number, so `failureCode` returns an empty text and the gateway
  // rethrows instead of trying IPv4.
  await expect(gateway.request(address(), { signal: AbortSignal.abort() })).rejects.toMatchObject({
    name: "AbortError",
  });
});

test("a JSON answer is kept, but neither a server's trouble nor what is no JSON", async () => {
  let status = 503;
  await serve((request, response) => {
    response.writeHead(status).end(request.url === "/text" ? "<html>" : JSON.stringify({ status }));
  });
  expect(await gateway.jsonRequest(address())).toEqual({ status: 503 });
  status = 200;
  await expect(gateway.jsonRequest(address("text"))).rejects.toThrow("JSON");
  expect(await gateway.jsonRequest(address())).toEqual({ status: 200 });
  status = 404;
  expect(await gateway.jsonRequest(address())).toEqual({ status: 200 });
  await expect(gateway.jsonRequest(address("text"))).rejects.toThrow("JSON");
  // The 503, the 200 and both requests for the text reached the server. The 404 did not, because
  // the cache answered.
  expect(requests).toHaveBeenCalledTimes(4);

  const uncached = new HttpGateway({});
  for (const _ of [1, 2]) expect(await uncached.jsonRequest(address())).toEqual({ status: 404 });
});

test("bodies come as streams, unpacked, whatever their status; lengths as numbers", async () => {
  await serve((request, response) => {
    if (request.url === "/none") response.writeHead(204).end();
    else if (request.method === "HEAD") response.writeHead(200, { "content-length": 123 }).end();
    else response.writeHead(404, { "content-encoding": "gzip" }).end(gzipSync("not here"));
  });
  expect(await text(await gateway.bodyRequest(address()))).toBe("not here");
  await expect(gateway.bodyRequest(address("none"))).rejects.toThrow("Response body is unavailable");
  expect(await gateway.lengthRequest(address())).toBe(123);
  // A missing header is `null`, which `Number` turns into 0.
  expect(await gateway.lengthRequest(address("none"))).toBe(0);
});

test("whoever stops reading ends the transfer", async () => {
  const ended = vi.fn<() => void>();
  await serve((_, response) => {
    response.on("close", ended);
    response.write("first");
  });
  // The server never ends this response, so its `close` event has to come from the reader's side.
  const body = await gateway.bodyRequest(address());
  await once(body, "data");
  body.destroy();
  await expect.poll(() => ended).toHaveBeenCalled();
});

test("no secret of a request reaches the log", async () => {
  await serve((_, response) => response.end());
  // The same word is in the query, a header and the body, so one check covers all three. Header
  // names may be logged.
  const headers = { "X-Session": "sesame" };
  await gateway.request(address("archive.zip?signature=sesame"), { method: "POST", headers, body: "sesame" });
  const records = JSON.stringify(log.mock.calls);
  expect(records).not.toContain("sesame");
  expect(records).toContain(`External request to ${address("archive.zip")}`);
  expect(records).toContain("x-session");
});
