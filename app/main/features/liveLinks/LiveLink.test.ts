import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ConnectionRefusedError } from "./ConnectionRefusedError.ts";
import { type Connection, LiveLink } from "./LiveLink.ts";
import type { TunnelEnd } from "./openTunnel.ts";

/** Seconds at which somebody tried to connect. */
let tries: number[];
let fail: (() => Error) | undefined;
let breakLine: () => void;
let told: string[];
let link: LiveLink;

beforeEach(async () => {
  vi.useFakeTimers({ now: 0 });
  [tries, told, fail] = [[], [], undefined];
  link = new LiveLink({
    async connect(): Promise<Connection> {
      tries.push(Date.now() / 1000);
      if (fail) throw fail();
      const { promise: ended, resolve } = Promise.withResolvers<TunnelEnd>();
      breakLine = () => resolve("lost");
      return { tunnel: { ended }, url: new URL("https://shop.example"), username: "guest", password: "bread" };
    },
    cleanUp: async () => undefined,
    onChange: () => undefined,
    tell: (error) => void told.push(String(error)),
  });
  await link.opened;
});
afterEach(() => void vi.useRealTimers());

test("a lost line is tried again after growing waits, for a minute", async () => {
  breakLine();
  fail = () => new Error("Out of flour");
  await vi.advanceTimersByTimeAsync(59_999);
  expect(tries).toEqual([0, 1, 3, 6, 11, 19, 32, 53]);
  expect([told, link.state]).toEqual([[], expect.objectContaining({ reconnecting: true })]);
  await vi.advanceTimersByTimeAsync(1);
  await link.ended;
  expect(tries).toHaveLength(8);
  expect(told).toEqual([expect.stringContaining("did not come back in a minute. Out of flour")]);
});

test("after a success, the waits begin anew", async () => {
  breakLine();
  await vi.advanceTimersByTimeAsync(1000);
  expect(link.state).toEqual({ hostname: "shop.example", username: "guest", password: "bread" });
  breakLine();
  await vi.advanceTimersByTimeAsync(1000);
  expect(tries).toEqual([0, 1, 2]);
});

test("a relay that refuses is not asked again", async () => {
  breakLine();
  fail = () => new ConnectionRefusedError("Taken");
  await vi.advanceTimersByTimeAsync(60_000);
  expect([tries, told]).toEqual([[0, 1], ["ConnectionRefusedError: Taken"]]);
});
