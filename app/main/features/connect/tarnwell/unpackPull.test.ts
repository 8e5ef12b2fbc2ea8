import { existsSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, sep } from "node:path";
import { Readable } from "node:stream";
import { buffer } from "node:stream/consumers";
import { gzipSync } from "node:zlib";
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

const page = (path = "page.php") => new WriteEntry({ path }, "new");
const pack = (...entries: WriteEntry[]) => buffer(create({}, entries));

test.each<[what: string, pack: () => Promise<Buffer>, reason: string]>([
  ["half an archive", async () => gzipSync(await pack(page())).subarray(0, 60), "unexpected end"],
  ["half an archive without compression", async () => (await pack(page(), page("b"))).subarray(0, 1537), "end"],
  [
    "an archive that its maker has not ended",
    async () => gzipSync((await pack(page(), page("b"))).subarray(0, 2048)),
    "its end is missing",
  ],
  ["nothing", async () => Buffer.alloc(0), "its end is missing"],
  ["an archive of nothing", async () => gzipSync(Buffer.alloc(1024)), "Unrecognized archive"],
  ["a name outside", () => pack(page("../../outside.php")), "outside"],
  ["a link outside", () => pack(link("page.php", "../../outside")), "outside"],
])("%s can't be unpacked", async (_what, packAll, reason) => {
  const folder = mkdtempSync(join(tmpdir(), "orvel-pull-"));
  const unpacked = unpackPull(Readable.from([await packAll()]), join(folder, "site"), orvelLogger);
  await expect(unpacked).rejects.toThrow(reason);
  rmSync(folder, { recursive: true });
});
