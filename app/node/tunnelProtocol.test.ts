import { once } from "node:events";
import { performServerHandshake } from "node:http2";
import { Duplex } from "node:stream";
import { afterEach, expect, test, vi } from "vitest";
import { watchTunnel } from "./tunnelProtocol.ts";

afterEach(() => void vi.useRealTimers());

test("a tunnel closes when its line takes nothing any more, though there is more to send", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  // A write that never ends.
  const line = new Duplex({ read: () => undefined, write: () => undefined });
  const session = performServerHandshake(line);
  watchTunnel(session, line);
  const closed = once(session, "close");
  vi.advanceTimersByTime(60_000);
  await closed;
  expect(vi.getTimerCount()).toBe(0);
});
