import { expect, test } from "vitest";
import { findSitesPathProblem } from "./findSitesPathProblem.ts";

test.each([
  ["darwin", "/tmp/sites", "in /Users or /Volumes"],
  ["darwin", "/Volumes/", "in /Users or /Volumes"],
  ["darwin", "/Volumes/Work/sites", "nothing"],
  ["win32", "c:\\sites", "in C:\\Users or"],
  ["win32", "C:\\Users\\ann\\sites", "nothing"],
  ["win32", "D:\\sites", "nothing"],
  ["win32", "\\\\server\\sites", "network drives"],
  ["linux", "/srv/sites", "nothing"],
])("on %s, %s is refused for: %s", (platform, path, reason) => {
  expect(findSitesPathProblem(path, platform) ?? "nothing").toContain(reason);
});
