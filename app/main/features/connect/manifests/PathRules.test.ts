import { expect, test } from "vitest";
import { manifestExcludedFiles } from "./manifestExcludedFiles.ts";
import { manifestProtectedPatterns } from "./manifestProtectedPathsConfig.ts";

test.each([
  ["./wp-config.php", "itself"],
  [".\\wp-config.php", "itself"],
  ["WP-CONFIG.PHP", undefined],
  ["wp-content\\upgrade", "itself"],
  ["./wp-admin", "itself"],
  ["./wp-admin/about.php", "folder"],
  ["wp-content/themes/own/.git/", "itself"],
  ["./wp-content/themes/own/.git/config", "folder"],
  ["./wp-content/themes/own/.gitignore", undefined],
  ["./orvel-adminer-4f2a.php", "itself"],
  ["./orvel-adminer-4f2a.txt", undefined],
  ["./wp-content/orvel-adminer-4f2a.php", undefined],
  ["", undefined],
])("whether people can choose %j", (path, reason) => {
  expect([manifestExcludedFiles.hasMatch(path), manifestExcludedFiles.covers(path)]).toEqual([
    reason === "itself",
    reason !== undefined,
  ]);
});

test.each([
  ["./wp-content/uploads", true],
  ["./wp-content/uploads/2024/05/photo.jpg", true],
  ["./wp-content/uploads/.htaccess", false],
  ["./wp-content/uploads/.cache/photo.jpg", false],
  ["./wp-content/uploads-old/photo.jpg", false],
])("whether a push or pull never deletes %s", (path, isProtected) => {
  expect(manifestProtectedPatterns.hasMatch(path)).toBe(isProtected);
});
