import { expect, test } from "vitest";
import { formatRemainingTime } from "./formatRemainingTime.ts";

test.each([
  [59, "< 1 minute"],
  [89, "1 minute"],
  [90, "2 minutes"],
])("%d seconds are %s", (seconds, text) => {
  expect(formatRemainingTime(seconds)).toBe(text);
});
