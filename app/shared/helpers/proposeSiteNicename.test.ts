/*
 * Checks when a new site's name gets a number.
 */
import { expect, test } from "vitest";
import { proposeSiteNicename } from "./proposeSiteNicename.ts";

const long = "a".repeat(60);

test.each([
  ["Shop", [], "shop"],
  // People have chosen this name, and read that its domain is taken.
  ["Shop", ["shop"], "shop"],
  [`${long} one`, [long], `${long}-1`],
  ["東京", [], "site"],
  ["東京", ["site", "www.site-2", "moved from/site-3"], "site-4"],
  [" ", [], ""],
])("the site %j, beside %j, is called %j", (name, others, niceName) => {
  const sites = Object.fromEntries(
    others.map((other) => [other, { domain: `${other}.local`, path: `~/Orvel Sites/${other}` }]),
  );
  expect(proposeSiteNicename(name, ".local", sites)).toBe(niceName);
});
