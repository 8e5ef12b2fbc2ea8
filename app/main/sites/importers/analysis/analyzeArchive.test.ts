/*
 * Writes small archives into a temporary folder and compares what analyzeArchive says about them.
 * The helper analyze packs entries with the given names and can put text behind the end of the Zip
 * file. The tables cover which check wins, which folder is chosen, and the messages for files that
 * can't be used.
 */
import { appendFileSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { ZipWriter } from "../../siteArchive/ZipWriter.ts";
import { analyzeArchive } from "./analyzeArchive.ts";

let folder: string;
beforeEach(() => (folder = mkdtempSync(join(tmpdir(), "analyze-"))));
afterEach(() => rmSync(folder, { recursive: true }));

const site = ["wp-content/index.php", "dump.sql"];

async function analyze(names: string[], trailer = "") {
  const path = join(folder, "site.zip");
  // The block closes the writer before the trailer is appended. Otherwise the trailer might not be
  // the last thing in the file.
  {
    await using archive = new ZipWriter(path);
    for (const name of names) archive.addText({ name, mode: 0o100644, modified: new Date() });
    await archive.finish();
  }
  appendFileSync(path, trailer);
  return await analyzeArchive(path);
}

const generic = (fileDir: string, sql = ["dump.sql"]) => ({ type: "generic-archive", sql, fileDir });

// Records count only at the top: "shop/orvel-site.json" leaves the archive generic. Of
// "public_html/" and "old/", the shorter one wins. Hidden paths and the ending ".SQL" don't count.
test.each([
  [[...site, "orvel-site.json", "wpferrow-export.json"], { type: "orvel-export" }],
  [[...site, "quillmark-site.json"], { type: "orvel-export" }],
  [[...site, "wpferrow-export.json"], { type: "wpferrow-export" }],
  [[...site, "shop/orvel-site.json"], generic("./")],
  [["public_html/wp-content/a", "old/wp-content/a", "dump.sql"], generic("old/")],
  [["old-wp-content/shop/wp-content/a", "dump.sql"], generic("old-wp-content/shop/")],
  [
    ["wp-content/uploads/wp-content", "wp-content/a", "b/dump.sql", "wp-content/c.sql"],
    generic("./", ["b/dump.sql", "wp-content/c.sql"]),
  ],
  [[], { error: { message: "The archive is empty." } }],
  [["wp-content", ".git/wp-content/a", "dump.sql"], { error: { message: "The archive has no wp-content folder." } }],
  [["wp-content/a", "DUMP.SQL", ".dump.sql"], { error: { message: "The archive has no .sql files." } }],
])("an archive with %j", async (names, expected) => {
  expect(await analyze(names)).toEqual(expected);
});

const metadata = { dat_path: "a.dat", db_prefix: "" };
/**
 * Spread over several lines and with a marker in lower case, because the check drops line breaks
 * and ignores case.
 */
const trailer = `metadata:${JSON.stringify(metadata, null, 2)}MetaData-End:`;
// A line break behind the end marker, or JSON that can't be parsed, leaves the archive to the
// generic check.
test.each([
  [trailer, { type: "backupbuddy", metadata }],
  [`${trailer}\n`, generic("./")],
  ["MetaData:{MetaData-End:", generic("./")],
])("an archive that ends in %j", async (end, expected) => {
  // The twenty extra entries bring the file above 1024 bytes. In a shorter one, the check doesn't
  // look for metadata.
  expect(await analyze([...site, ...Array.from({ length: 20 }, (_, index) => `${index}`)], end)).toEqual(expected);
});

test.each([
  ["site.rar", "Orvel can only import Zip or tar.gz archives."],
  ["site", "Couldn't determine MIME type of archive. Please verify the archive is a Zip or tar.gz file."],
  ["site.zip", "Error while trying to read Zip archive."],
  ["site.tgz", "Couldn't read archive entries. See the Orvel log for more details."],
])("a file named %s without an archive in it", async (name, message) => {
  // The first two are refused by their names alone. The others have a fitting name, so they fail
  // when they are read.
  writeFileSync(join(folder, name), "No archive at all".repeat(100));
  expect(await analyzeArchive(join(folder, name))).toEqual({ error: { message } });
});
