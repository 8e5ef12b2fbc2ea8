/*
 * Checks `chooseSites` with a table of presses in a group of the sites A to D, where each letter
 * stands for one site and the order of the result counts.
 */
import { expect, test } from "vitest";
import { chooseSites } from "./chooseSites.ts";

const add = { addsSite: true, addsRange: false };
const range = { addsSite: false, addsRange: true };

test.each([
  ["C", "AB", add, "CAB"],
  ["A", "AB", add, ""],
  ["D", "", range, "D"],
  ["D", "B", range, "BCD"],
  ["A", "DB", range, "ABCD"],
  ["C", "C", range, "C"],
  // Selected sites of other groups are no end of a range.
  ["B", "XY", range, "B"],
  ["C", "A", { addsSite: true, addsRange: true }, "CAB"],
  ["C", "A", { addsSite: false, addsRange: false }, ""],
])("a press on %s while %j is selected, with the keys %o, selects %j", (siteId, selected, keys, expected) => {
  // Splitting an empty string this way gives an empty array, so "" means that nothing is selected.
  const selectedSites = selected.split("");
  expect(chooseSites({ siteId, siteIds: ["A", "B", "C", "D"], selectedSites, ...keys }).join("")).toBe(expected);
});
