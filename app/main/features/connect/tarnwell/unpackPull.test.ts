import { existsSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, sep } from "node:path";
import { create, WriteEntry } from "tar";
import { expect, test } from "vitest";
import { orvelLogger } from "../../../../node/orvelLogger.ts";
import { unpackPull } from "./unpackPull.ts";

const link = (path: string, linkpath: string) => new WriteEntry({ path, type: "SymbolicLink", linkpath });
/** Leads to the folder of the archive. */
const top = link("a/b/top", "../..");

test.each([
  ["the end of another one", [top, link("menu", "a/b/top/../menu")]],
  ["the end of a later one", [link("menu", "a/b/top/../menu"), top]],
  ["a folder behind another one", [top, link("a/b/top/c/menu", "../../menu")]],
])("no link leads out of the archive from %s", async (_place, links) => {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), "orvel-pull-")));
  writeFileSync(join(folder, "menu"), "outside");
  const site = join(folder, "site");
  await unpackPull(create({}, links), site, orvelLogger);
  // Some lead to files that are not in the archive.
  const places = links.map(({ path }) => join(site, path)).filter((place) => existsSync(place));
  expect(places.filter((place) => !(realpathSync(place) + sep).startsWith(site + sep))).toEqual([]);
  rmSync(folder, { recursive: true });
});
