/*
 * Checks the plain range test and both of its relaxations against a version set in the shared
 * `processContext`.
 */
import { afterEach, expect, test } from "vitest";
import { processContext } from "../processContext.ts";
import { orvelSemVerCheck } from "./orvelSemVerCheck.ts";

afterEach(() => {
  delete processContext.orvelVersion;
});

test.each([
  ["10.2.0+6912", "^10.0.0", true],
  ["10.2.0+6912", "^9.1.0", true],
  ["10.2.0+6912", "^5.0.0 || ^6.0.0", true],
  ["10.2.0+6912", "^4.2.0", false],
  ["10.2.0+6912", ">=11", false],
  ["10.2.0+6912", "no range", false],
  ["10.2.0", "^2.0.0", false],
  ["3.1.0", "^2.0.0", true],
])("version %s meets %s: %s", (version, range, expected) => {
  processContext.orvelVersion = version;
  expect(orvelSemVerCheck(range)).toBe(expected);
});
