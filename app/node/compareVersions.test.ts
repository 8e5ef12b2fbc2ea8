import { expect, test } from "vitest";
import { compareVersionWithBuild, isCloseVersionMatch } from "./compareVersions.ts";

test.each([
  ["1.0.0+1", "1.0.0+2", -1],
  ["8.0.16+10", "8.0.16+9", 1],
  ["2.0.0+1", "1.0.0+999", 1],
  ["1.0.0", "1.0.0+0", 0],
  ["1.0.0-beta", "1.0.0", -1],
])("%s against %s: %i", (first, second, sign) => {
  expect(Math.sign(compareVersionWithBuild(first, second))).toBe(sign);
});

test.each([
  ["8.0.16", "8.0.35", true],
  ["8.0.16+6", "8.0.16", true],
  ["8.0.16", "8.4.0", false],
  ["8.0.16", "7.0.16", false],
  ["8.0.16-rc.1", "8.0.16", false],
])("%s is close to %s: %j", (first, second, isClose) => {
  expect(isCloseVersionMatch(first, second)).toBe(isClose);
});

test("what is no version is refused", () => {
  expect(() => compareVersionWithBuild("latest", "1.0.0")).toThrow("Invalid Version");
  expect(() => isCloseVersionMatch("1.0.0", "latest")).toThrow("Invalid Version");
});
