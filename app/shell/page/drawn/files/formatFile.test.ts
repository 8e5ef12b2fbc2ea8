import { expect, test } from "vitest";
import { formatDate, formatSize } from "./formatFile.ts";

test.each([
  [0, "0 bytes"],
  [999, "999 bytes"],
  [999_499, "999 kB"],
  [999_500, "1 MB"],
  [74_400_000, "74 MB"],
  [1_250_000_000, "1.3 GB"],
  [12_300_000_000, "12 GB"],
])("%d bytes are shown as %s", (sizeBytes, text) => {
  expect(formatSize(sizeBytes)).toBe(text);
});

test.each([
  [new Date(2026, 8, 12, 0, 1), "Today"],
  [new Date(2026, 8, 1), "Sept 1"],
  [new Date(2025, 8, 12), "Sept 12, 2025"],
])("%s is shown as %s", (date, text) => {
  expect(formatDate(date.getTime(), new Date(2026, 8, 12, 23))).toBe(text);
});
