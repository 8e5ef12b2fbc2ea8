/*
 * Checks how a leading "~" becomes the home folder, and how slashes at the end of a path are
 * removed or added. The hooks set and delete the home folder in the shared `processContext` around
 * each test.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { processContext } from "../processContext.ts";
import { formatHomePath } from "./formatHomePath.ts";
import { slashit, unslashit } from "./trailingSlashes.ts";

beforeEach(() => {
  processContext.homePath = "/home/user";
});
afterEach(() => {
  delete processContext.homePath;
});

// Only a "~" directly before a slash or backslash is replaced, so "~" alone and "~ann/shop" stay
// as they are.
test.each([
  ["~/Orvel Sites/shop/", "/home/user/Orvel Sites/shop"],
  ["~\\Orvel Sites", "/home/user\\Orvel Sites"],
  ["~", "~"],
  ["~ann/shop", "~ann/shop"],
  ["/srv/~/shop", "/srv/~/shop"],
  ["/", ""],
  [null, null],
])("%j is %j", (path, expected) => {
  expect(formatHomePath(path)).toBe(expected);
});

test("keeps a trailing slash when asked to", () => {
  expect(formatHomePath("~/shop/", false)).toBe("/home/user/shop/");
});

// Without a home folder, only paths that need it fail.
test("fails rather than make a folder called ~", () => {
  delete processContext.homePath;
  expect(() => formatHomePath("~/shop")).toThrow("home folder");
  expect(formatHomePath("/srv/shop/")).toBe("/srv/shop");
});

// Slashes go before backslashes: "a\/" loses both, but "a/\" loses just the backslash and keeps
// its slash.
test.each([
  ["a/b///", "a/b"],
  ["C:\\x\\\\", "C:\\x"],
  ["a\\/", "a"],
  ["a/\\", "a/"],
  ["/", ""],
])("%j without trailing slashes is %j", (path, expected) => {
  expect(unslashit(path)).toBe(expected);
  expect(slashit(path)).toBe(`${expected}/`);
});
