/*
 * Checks when progress is reported and with what numbers. `transfer` sends chunks through
 * `withProgress` on a simulated clock and records the events in order, so the tests can compare
 * whole sequences.
 */
import { once } from "node:events";
import { PassThrough, Readable } from "node:stream";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type Progress, remainingSeconds, withProgress } from "./withProgress.ts";

// Only `Date` is simulated. The streams still need the real timers and callbacks to run.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ["Date"] });
});
afterEach(() => {
  vi.useRealTimers();
});

/** Each chunk arrives after its own delay. */
async function transfer(chunks: [bytes: number, ms: number][], length: number, wait: number): Promise<unknown[]> {
  const events: unknown[] = [];
  const source = Readable.from(
    (async function* () {
      for (const [bytes, ms] of chunks) {
        await Promise.resolve();
        // The clock moves before the chunk is handed over, so the delay counts as its time of
        // arrival.
        vi.advanceTimersByTime(ms);
        yield Buffer.alloc(bytes);
      }
    })(),
  );
  const stream = withProgress(source, length, wait);
  stream.on("progress", ({ size, percent, time }: Progress) =>
    events.push([size.transferred, percent, time.remaining]),
  );
  stream.on("finish", () => events.push("finish"));
  const target = new PassThrough();
  // Nothing reads the target's data, so it has to be resumed or its "end" would never come.
  stream.pipe(target).resume();
  await once(target, "end");
  return events;
}

test("progress comes at most once an interval, as it was before the chunk, and whole at the end", async () => {
  const chunks: [number, number][] = [
    [100, 1000],
    [100, 1001],
    [100, 500],
    [100, 1600],
  ];
  // The second chunk comes at 2001 ms, just past the interval, and reports the 100 bytes before
  // it: 300 more at that speed take about 6 seconds. The next report is due after 4001 ms, so the
  // chunk at 2501 ms is silent and the one at 4101 ms reports 300 bytes.
  expect(await transfer(chunks, 400, 2000)).toEqual([[100, 0.25, 6], [300, 0.75, 1], [400, 1, 0], "finish"]);
});

test("a quick transfer reports its end only", async () => {
  expect(await transfer([[10, 1]], 10, 1000)).toEqual([[10, 1, 0], "finish"]);
});

// The speed is 0 in the first case and 0/0, which is NaN, in the second. Both lead to the fixed
// number.
test("nothing is known of the time left before anything has come", () => {
  expect(remainingSeconds(0, 100, 0, 1000)).toBe(10_000);
  expect(remainingSeconds(0, 100, 0, 0)).toBe(10_000);
});
