import { expect, test } from "vitest";
import { formatTimeAgo } from "./formatTimeAgo.ts";

const now = Date.parse("2024-09-10T12:00:00Z");

test.each([
  ["2024-09-10T11:59:30Z", "just now"],
  ["2024-09-10T11:59:00Z", "1 minute ago"],
  ["2024-09-10T09:10:00Z", "2 hours ago"],
  ["2024-09-02T10:00:00Z", "8 days ago"],
  ["2022-01-01T00:00:00Z", "2 years ago"],
  [undefined, ""],
  ["soon", ""],
])("%s is %s", (date, expected) => {
  expect(formatTimeAgo(date, now)).toBe(expected);
});
