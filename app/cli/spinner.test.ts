/*
 * Checks how elapsed time is written, around the minute and hour limits, and which progress mode
 * follows from the options, the terminal and `CI`. Stubs are undone after each test, so no case
 * affects the next.
 */
import { afterEach, expect, test, vi } from "vitest";
import { formatElapsed, resolveProgressMode } from "./spinner.ts";

afterEach(() => {
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

test.each([
  [0, "0:00"],
  [59_999, "0:59"],
  [61_000, "1:01"],
  [3_599_000, "59:59"],
  [3_723_000, "1:02:03"],
])("%i ms read as %s", (elapsedMs, text) => expect(formatElapsed(elapsedMs)).toBe(text));

test.each([
  [{}, true, "", "animate"],
  [{ progress: false }, true, "", "static"],
  [{}, true, "1", "static"],
  [{ progress: true }, false, "", "static"],
  [{ json: true }, true, "", "silent"],
  [{ json: true, progress: true }, true, "", "animate"],
  [{ json: true, progress: true }, false, "", "silent"],
])("%j with a terminal: %s and CI=%j is shown as %s", (options, isTTY, ci, mode) => {
  vi.stubEnv("CI", ci);
  // A plain copy of `process` lets `isTTY` be set freely, while `env` stays the object on which
  // `CI` was stubbed.
  vi.stubGlobal("process", { ...process, env: process.env, stderr: { isTTY } });
  expect(resolveProgressMode(options)).toBe(mode);
});
