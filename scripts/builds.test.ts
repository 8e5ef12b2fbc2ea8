import { mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { isUpToDate } from "./builds.mjs";

test.each([
  ["nothing has changed", true, () => {}],
  ["a source has changed", false, (folder: string) => writeFileSync(join(folder, "sources/deep/module.ts"), "")],
  ["a source is gone", false, (folder: string) => rmSync(join(folder, "sources/deep/other.ts"))],
  ["the configuration has changed", false, (folder: string) => writeFileSync(join(folder, "config.ts"), "")],
  ["there is no build", false, (folder: string) => rmSync(join(folder, "main.js"))],
])("a build is used only while it is what the sources say: %s", (_, expected, change) => {
  const folder = mkdtempSync(join(tmpdir(), "orvel-builds-"));
  mkdirSync(join(folder, "sources", "deep"), { recursive: true });
  const sources = ["sources/deep/module.ts", "sources/deep/other.ts", "config.ts"];
  for (const path of [...sources, "main.js"]) writeFileSync(join(folder, path), "");
  const hourAgo = Date.now() / 1000 - 3600;
  for (const path of [...sources, "sources/deep", "sources"]) utimesSync(join(folder, path), hourAgo, hourAgo);
  // Newer than the project's own lock file, too.
  const justNow = Date.now() / 1000 - 1;
  utimesSync(join(folder, "main.js"), justNow, justNow);
  change(folder);
  const build = {
    config: join(folder, "config.ts"),
    file: join(folder, "main.js"),
    folders: [join(folder, "sources")],
  };
  expect(isUpToDate(build)).toBe(expected);
  rmSync(folder, { recursive: true });
});
