import { expect, test } from "vitest";
import { findNameProblem, joinPath, matchesExtensions, splitPath, stemLength, withExtension } from "./fileNames.ts";

test.each([
  ["/home/ada/site.zip", "/home/ada", "site.zip"],
  ["/site.zip", "/", "site.zip"],
  ["~/site.zip", "~", "site.zip"],
  ["site.zip", "", "site.zip"],
  ["/home/a\\b", "/home", "a\\b"],
  ["C:\\Users\\ada", "C:\\Users", "ada"],
  ["C:\\site.zip", "C:\\", "site.zip"],
  ["C:\\", "C:\\", ""],
])("%s is split into folder and name", (path, folder, name) => {
  expect(splitPath(path)).toEqual({ folder, name });
});

test.each([
  ["/home/ada", "site.zip", "/home/ada/site.zip"],
  ["/", "site.zip", "/site.zip"],
  ["/home/ada", "/tmp", "/tmp"],
  ["/home/ada", "~/Desktop", "~/Desktop"],
  ["C:\\Users", "ada", "C:\\Users\\ada"],
  ["C:\\Users", "D:\\", "D:\\"],
  ["\\\\server\\share", "ada", "\\\\server\\share\\ada"],
])("in %s, %s means %s", (folder, typed, path) => {
  expect(joinPath(folder, typed)).toBe(path);
});

test("endings are matched whole, whatever their case", () => {
  const archives = ["zip", "tar.gz"];
  const fitting = ["a.ZIP", "a.tar.gz", "a.gz", "azip", "zip"].filter((name) => matchesExtensions(name, archives));
  expect(fitting).toEqual(["a.ZIP", "a.tar.gz"]);
  expect(withExtension("My site", archives)).toBe("My site.zip");
  expect(withExtension("My site.tar.gz", archives)).toBe("My site.tar.gz");
  expect(stemLength("site.tar.gz", archives)).toBe("site".length);
  expect(stemLength(".profile", [])).toBe(".profile".length);
});

test.each([
  ["a/b", "/home", true],
  ["a:b", "/home", false],
  ["a:b", "C:\\", true],
  ["..", "/home", true],
])("whether the name %s in %s is refused: %s", (name, folder, isRefused) => {
  expect(findNameProblem(name, folder) !== "").toBe(isRefused);
});
