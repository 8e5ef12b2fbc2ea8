import { afterEach, expect, test, vi } from "vitest";
import { osPath } from "./osPath.ts";

afterEach(() => {
  vi.unstubAllGlobals();
});

test.each([
  ["toPOSIX", "win32", String.raw`C:\Users\user\Orvel Sites\blog`, "/c/Users/user/Orvel Sites/blog"],
  ["toPOSIX", "win32", "C:\\", "/c"],
  ["toPOSIX", "win32", "D:/a//b/", "/d/a/b"],
  ["toPOSIX", "win32", String.raw`\\server\share\dir`, "//server/share/dir"],
  ["toPOSIX", "linux", String.raw`a\b`, "a/b"],
  ["toPOSIX", "linux", String.raw`C:\x`, "C:/x"],
  ["toWin32", "linux", "/c/Users/user/Orvel Sites", String.raw`C:\Users\user\Orvel Sites`],
  ["toWin32", "linux", "c:/a/b/", String.raw`c:\a\b`],
  ["toWin32", "linux", "/c", "C:\\"],
  ["toWin32", "linux", String.raw`\\server\share`, String.raw`\\server\share`],
  ["toWin32", "linux", "/usr/local", String.raw`usr\local`],
  ["toNative", "win32", "/c/Users", String.raw`C:\Users`],
  ["toNative", "linux", String.raw`a\b`, "a/b"],
  ["addOSTrailingSlash", "win32", String.raw`C:\Sites//`, "C:\\Sites\\"],
  ["addOSTrailingSlash", "darwin", "~/Orvel Sites", "~/Orvel Sites/"],
  ["convertToCygwinPath", "linux", String.raw`C:\Users\user\site`, "/cygdrive/c/Users/user/site"],
  ["convertToCygwinPath", "linux", String.raw`\\server\share`, "//server/share"],
] as const)("%s on %s: %s → %s", (operation, platform, path, expected) => {
  vi.stubGlobal("process", { ...process, platform });
  expect(osPath[operation](path)).toBe(expected);
});

test.each([
  ["win32", String.raw`C:\Users\user\site`, true, "/cygdrive/c/Users/user/site/"],
  ["darwin", "/Users/user/site", true, "/Users/user/site/"],
  ["darwin", "/Users/user/site/a.sql", false, "/Users/user/site/a.sql"],
])("the transfer program's path on %s: %s, a folder: %j → %s", (platform, path, isDir, expected) => {
  vi.stubGlobal("process", { ...process, platform });
  expect(osPath.maybeConvertToCygwinPath(path, isDir)).toBe(expected);
});
