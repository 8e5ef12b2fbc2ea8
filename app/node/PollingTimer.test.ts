import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { PollingTimer } from "./PollingTimer.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("calls at each interval and once more after its time-out", () => {
  const timer = new PollingTimer();
  expect(timer.getElapsedTime()).toBeUndefined();
  const callback = vi.fn(() => timer.getElapsedTime());
  timer.start(callback, 1000, 2500);
  vi.advanceTimersByTime(10_000);
  expect(callback.mock.results.map(({ value }) => value as number)).toEqual([1000, 2000, 3000]);
  expect(timer.getElapsedTime()).toBe(3000);
});

test("goes on without a time-out until it is stopped", () => {
  const timer = new PollingTimer();
  const callback = vi.fn<() => void>();
  timer.start(callback, 1000, 0);
  vi.advanceTimersByTime(60_500);
  timer.stop();
  vi.advanceTimersByTime(5000);
  expect(callback).toHaveBeenCalledTimes(60);
  expect(timer.getElapsedTime()).toBe(60_500);
});
