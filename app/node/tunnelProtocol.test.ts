import { once } from "node:events";
import { performServerHandshake, type ServerHttp2Session } from "node:http2";
import { Duplex } from "node:stream";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { watchTunnel } from "./tunnelProtocol.ts";

let line: Duplex & { bytesRead: number };
let session: ServerHttp2Session;
beforeEach(() => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  // What is written never gets away, so no ping is answered.
  line = Object.assign(new Duplex({ read: () => undefined, write: () => undefined }), { bytesRead: 0 });
  session = performServerHandshake(line);
  watchTunnel(session, line);
});
afterEach(() => {
  line.destroy();
  vi.useRealTimers();
});

test("a tunnel closes when its line is dead, though there is more to send", async () => {
  const closed = once(session, "close");
  vi.advanceTimersByTime(60_000);
  await closed;
  expect(vi.getTimerCount()).toBe(0);
});

test("a tunnel stays open as long as anything arrives", () => {
  for (let seconds = 0; seconds < 120; seconds += 10) {
    line.bytesRead++;
    vi.advanceTimersByTime(10_000);
  }
  expect(line.destroyed).toBe(false);
});
