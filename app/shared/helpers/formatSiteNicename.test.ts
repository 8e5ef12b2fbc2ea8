/*
 * Checks which characters a nice name keeps, and how it is cut.
 */
import { expect, test } from "vitest";
import { formatSiteNicename } from "./formatSiteNicename.ts";

// In the last case, the cut after 60 characters leaves 59 letters and a hyphen, which is then
// removed too.
test.each([
  ["Crazy Name!", "crazy-name"],
  ["  My   Shop 2 ", "my-shop-2"],
  ["Café del Mar", "caf-del-mar"],
  ["--Hello--World--", "hello-world"],
  ["a - b", "a-b"],
  ["A_B.c", "abc"],
  ["日本", ""],
  [`-${"a".repeat(59)} long name`, "a".repeat(59)],
])("%j becomes %j", (name, nicename) => {
  expect(formatSiteNicename(name)).toBe(nicename);
});
