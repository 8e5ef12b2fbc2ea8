import { afterEach, expect, test, vi } from "vitest";
import { cacheMethod } from "./cacheMethod.ts";

afterEach(() => vi.useRealTimers());

test("a result is kept for its time, whatever the arguments, and hits don't prolong it", () => {
  vi.useFakeTimers();
  const host = {
    calls: 0,
    list: cacheMethod("sites", function (this: { calls: number }, account: string) {
      return `${account} ${++this.calls}`;
    }),
  };
  expect([host.list("ann"), host.list("bob")]).toEqual(["ann 1", "ann 1"]);
  vi.advanceTimersByTime(4000);
  expect(host.list("bob")).toBe("ann 1");
  vi.advanceTimersByTime(2000);
  expect(host.list("bob")).toBe("bob 2");
});
