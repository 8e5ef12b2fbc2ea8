/*
 * Tests the retries against a local server that takes its replies from `answers` and notes when
 * each request arrives. The number of arrivals shows whether a request was repeated, and the gaps
 * between them show the waits.
 */
import { once } from "node:events";
import { createServer, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, beforeEach, expect, test } from "vitest";
import { fetchWithRetry } from "./fetchWithRetry.ts";

let server: Server;
let url: string;
/** One answer for each request. The last one is repeated for all further requests. */
let answers: ((response: ServerResponse) => unknown)[];
let requestedAtMs: number[];

const answer =
  (status: number, text = "") =>
  (response: ServerResponse) =>
    response.writeHead(status).end(text);

beforeEach(async () => {
  requestedAtMs = [];
  server = createServer((_request, response) => {
    requestedAtMs.push(performance.now());
    (answers.length > 1 ? answers.shift()! : answers[0]!)(response);
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterEach(() => {
  server.close().closeAllConnections();
});

test("a busy server is asked again, after longer and longer waits", async () => {
  answers = [answer(503), answer(429), answer(500), answer(200, "here")];
  const response = await fetchWithRetry(url, {}, { retryDelayMs: 20 });
  expect(await response.text()).toBe("here");
  const waits = requestedAtMs.slice(1).map((time, index) => time - requestedAtMs[index]!);
  // The waits are 20 · 2⁰, 20 · 2¹ and 20 · 2² ms. Two milliseconds are allowed for imprecise
  // timers.
  for (const [index, leastMs] of [20, 40, 80].entries()) expect(waits[index]).toBeGreaterThan(leastMs - 2);
});

test("no wait is longer than the limit", async () => {
  answers = [answer(503), answer(200, "here")];
  // The smaller of 600,000 and 1 counts, so the test would hang for minutes without the limit.
  const response = await fetchWithRetry(url, {}, { retryDelayMs: 600_000, maxRetryDelayMs: 1 });
  expect(await response.text()).toBe("here");
});

test("after the last attempt the failure tells how many there were and how the last one ended", async () => {
  // This one answer serves the first attempt and the three default retries.
  answers = [answer(503, "down for repair")];
  await expect(fetchWithRetry(url, {}, { retryDelayMs: 1 })).rejects.toMatchObject({
    name: "HttpRetryError",
    attempts: 4,
    message: "HTTP request failed after 4 attempts: HTTP 503: down for repair",
    lastError: { message: "HTTP 503: down for repair" },
  });
});

test("a refused request is not repeated", async () => {
  answers = [answer(404, "unknown client")];
  await expect(fetchWithRetry(url)).rejects.toThrow("HTTP 404: unknown client");
  expect(requestedAtMs).toHaveLength(1);
});

test("silence and broken connections count as failed attempts", async () => {
  // The last attempt is met with silence, so `lastError` is a time-out and not the broken
  // connection before it.
  answers = [() => {}, (response) => response.destroy(), () => {}];
  await expect(fetchWithRetry(url, {}, { timeout: 50, retryDelayMs: 1, maxRetries: 2 })).rejects.toMatchObject({
    attempts: 3,
    lastError: { name: "HttpTimeoutError", message: "Request timed out after 50ms" },
  });
});

test("a cancelled request is not repeated", async () => {
  answers = [() => {}];
  // The signal fires during the first attempt, which ends like any failed one. The wait before the
  // next attempt then rejects at once, because it gets the same signal, and that is where the
  // `AbortError` comes from.
  const signal = AbortSignal.timeout(30);
  await expect(fetchWithRetry(url, { signal }, { retryDelayMs: 1 })).rejects.toMatchObject({ name: "AbortError" });
  expect(requestedAtMs).toHaveLength(1);
});
