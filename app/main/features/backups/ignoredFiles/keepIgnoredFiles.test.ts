import { mkdirSync, mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { IGNORE_FILE_NAME } from "../../../../shared/constants/backup.ts";
import { keepIgnoredFiles } from "./keepIgnoredFiles.ts";

test("nothing gets through links that the backup brings, and a file in the place of a folder stays", async () => {
  const folder = mkdtempSync(join(tmpdir(), "orvel-ignored-"));
  const [site, repository] = [join(folder, "site"), join(folder, "repository")];
  const plugins = ["linked", "lost", "file", "folder", "node_modules"];
  for (const name of plugins) mkdirSync(join(site, "plugins", name, "node_modules", "x"), { recursive: true });
  writeFileSync(join(site, IGNORE_FILE_NAME), "node_modules");
  const newPlugins = join(site, "new", "plugins");
  mkdirSync(join(newPlugins, "folder"), { recursive: true });
  mkdirSync(repository);
  symlinkSync(repository, join(newPlugins, "linked"));
  symlinkSync(repository, join(newPlugins, "node_modules"));
  symlinkSync("/nowhere", join(newPlugins, "lost"));
  writeFileSync(join(newPlugins, "file"), "");

  await keepIgnoredFiles(site, ["plugins"], join(site, "new"));

  expect(readdirSync(repository)).toEqual([]);
  expect(readdirSync(newPlugins, { recursive: true, encoding: "utf8" }).toSorted()).toEqual(
    [...plugins, "folder/node_modules", "folder/node_modules/x"].toSorted(),
  );
  rmSync(folder, { recursive: true });
});
