import { setImmediate } from "node:timers/promises";

const stepsMs = 10;
let nextPauseMs = 0;

/**
 * Call this between the steps of long work that waits for nothing else. To wait for each file would take several times as
 * long, but windows have questions meanwhile.
 */
export async function pauseOften(): Promise<void> {
  if (performance.now() < nextPauseMs) return;
  await setImmediate();
  nextPauseMs = performance.now() + stepsMs;
}
