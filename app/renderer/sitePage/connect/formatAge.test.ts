import { expect, test } from "vitest";
import { formatAge } from "./formatAge.ts";

test.each([
  [-5, "1 sec"],
  [59, "59 sec"],
  [2 * 3600 + 3599, "2 hr"],
  [6.9 * 86_400, "6 d"],
  [20 * 86_400, "2 wk"],
  [400 * 86_400, "1 yr"],
])("%d seconds are %s", (seconds, expected) => {
  expect(formatAge(1_000_000, 1_000_000 + seconds * 1000)).toBe(expected);
});
