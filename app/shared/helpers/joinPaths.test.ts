/*
 * Compares `joinPaths` with Node's own `path` module, so the expected results follow from the
 * simulated platform and not from written texts.
 */
import path from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { joinPaths } from "./joinPaths.ts";

afterEach(() => {
  vi.unstubAllGlobals();
});

// On Linux, a backslash is part of a name. In the second case, three ".." meet two folders, and
// the extra one stops at the root.
test.each([
  ["linux", ["/home/ann//Sites/", "shop", "app"]],
  ["linux", ["/home/a\\b/./x/..", "../../../shop"]],
  ["linux", ["", "app"]],
  ["win32", ["C:\\Users\\ann/Sites", "shop\\.\\x", "..", "app"]],
  ["win32", ["c:/", "..", "app"]],
  ["win32", ["\\\\server\\share\\sites", "app"]],
  ["win32", ["\\sites", "app"]],
] as const)("on %s joins %j as the system does", (platform, parts) => {
  vi.stubGlobal("process", { platform });
  expect(joinPaths(...(parts as unknown as [string]))).toBe(
    (platform === "win32" ? path.win32 : path.posix).join(...parts),
  );
});
