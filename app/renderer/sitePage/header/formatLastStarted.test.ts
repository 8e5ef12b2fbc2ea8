import { expect, test } from "vitest";
import { formatLastStarted } from "./formatLastStarted.ts";

test.each([
  [new Date(2026, 8, 12, 0, 1), "Today"],
  [new Date(2026, 8, 1), "Sept 1"],
  [new Date(2026, 7, 12), "Aug 12"],
  [new Date(2025, 11, 31), "12/31/25"],
  [new Date(2005, 8, 12), "9/12/05"],
])("%s is shown as %s", (started, text) => {
  expect(formatLastStarted(started, new Date(2026, 8, 12, 23, 59))).toBe(text);
});
