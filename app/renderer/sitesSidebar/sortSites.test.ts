/*
 * Checks the order that `sortGroup` produces, by name and by last start, comparing only the names
 * of the sorted sites.
 */
import { expect, test } from "vitest";
import type { ListedSite } from "../_graphql/answers.ts";
import { sortGroup } from "./sortSites.ts";

/**
 * The cast allows a site with just the members that sorting reads.
 */
const site = (name: string, status: ListedSite["status"] = "halted", siteLastStartedTimestamp: number | null = null) =>
  ({ name, status, siteLastStartedTimestamp }) as ListedSite;
const sort = (sites: ListedSite[], byLastStarted = false) => sortGroup(sites, byLastStarted).map(({ name }) => name);

test("sites are sorted by name without regard to upper and lower case, and running ones come first", () => {
  // Names are compared in upper case, character by character: "Shop 10" precedes "shop 2" because
  // 1 is below 2, and the underscore follows Z. The equal "beta" and "BETA" keep their order.
  const names = ["_x", "shop 2", "Shop 10", "Zoo", "GAMMA", "beta", "BETA", "7"];
  expect(sort(names.map((name) => site(name)))).toEqual([
    "7",
    "beta",
    "BETA",
    "GAMMA",
    "Shop 10",
    "shop 2",
    "Zoo",
    "_x",
  ]);
  // "starting" doesn't count as running, so C is sorted among the rest.
  expect(sort([site("A"), site("D", "running"), site("C", "starting"), site("B", "running")])).toEqual([
    "B",
    "D",
    "A",
    "C",
  ]);
});

test("the sites that were started last come first, and those that never were keep their order at the end", () => {
  // A missing timestamp counts as 1, so the order is 9, 5, 1, 1.
  const sites = [site("never 2"), site("old", "halted", 5), site("never 1"), site("new", "halted", 9)];
  expect(sort(sites, true)).toEqual(["new", "old", "never 2", "never 1"]);
});
