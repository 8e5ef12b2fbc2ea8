import { expect, test } from "vitest";
import { connectFindClosestTarnwellWP } from "./connectFindClosestTarnwellWP.ts";

const versions = [
  { id: "none" },
  { id: "a", full_version: "5.8.1" },
  { id: "b", full_version: "5.8.3" },
  { id: "c", full_version: "6.4.2" },
  { id: "d", full_version: "6.40.1" },
];

test.each([
  ["5.8.3", "a"],
  ["6.4", "c"],
  ["6.40", "d"],
  ["7.0", null],
])("for WordPress %s the platform takes %s", (version, id) => {
  expect(connectFindClosestTarnwellWP(version, versions)).toBe(id);
});
