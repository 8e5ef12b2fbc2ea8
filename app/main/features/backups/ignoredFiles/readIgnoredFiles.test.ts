import { execFile, execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { promisify } from "node:util";
import { afterAll, beforeAll, expect, test } from "vitest";
import { listIgnoredFiles, readIgnoredFiles } from "./readIgnoredFiles.ts";

const files = [
  "a.log",
  "b.txt",
  "notes/a.log",
  "app/public/wp-content/uploads/photo.jpg",
  "app/public/wp-content/uploads/cache/photo.jpg",
  "app/public/wp-content/cache/page.html",
  "app/public/wp-content/plugins/shop/node_modules/x/index.js",
  "app/public/old [1]/a.txt",
  "app/public/old 1/a.txt",
  "app/public/price $5.txt",
  "app/public/Ünï.txt",
];

const folder = realpathSync(mkdtempSync(join(tmpdir(), "orvel-ignored-")));
// Patterns are about what is in the site, not about the folders above it.
const site = join(folder, "app", "photo");
const password = join(folder, "password");
const options = ["--no-cache", "--repo", join(folder, "repository"), "--password-file", password];

beforeAll(() => {
  for (const file of files) {
    mkdirSync(dirname(join(site, file)), { recursive: true });
    writeFileSync(join(site, file), file);
  }
  writeFileSync(password, "x");
  process.env.ORVEL_TEST_NAME = "uploads";
  execFileSync("restic", ["init", ...options]);
});

afterAll(() => rmSync(folder, { recursive: true }));

test.concurrent.each([
  ["anywhere", "wp-content/cache", "# a.log", "", "  *.log  "],
  ["at any depth", "wp-content/**/photo.jpg", "**/node_modules/**"],
  ["with exceptions", "app/**", "!wp-content", "*.log", "!notes/a.log"],
  ["with exceptions in a folder", "app/public/*", "!app/public/wp-content", "."],
  ["with odd names", "old \\[1\\]", "price $$5.txt", "?nï.txt"],
  ["with ranges", "old [0-9]/", "[^ab]*.txt", "photo", "[b-A]*", "notes[^x]a.log", "[^z-a].log"],
  ["with variables", "$ORVEL_TEST_NAME", "/b.txt", "./a.log"],
])("tells as restic does what patterns %s leave out", async (name, ...patterns) => {
  const ignoreFile = join(folder, name);
  writeFileSync(ignoreFile, patterns.join("\n"));
  const args = ["backup", ".", "--dry-run", "-vv", "--exclude-file", ignoreFile, ...options];
  const isIgnored = readIgnoredFiles(ignoreFile, site);
  writeFileSync(ignoreFile, listIgnoredFiles(ignoreFile, site).join("\n"));
  const { stdout } = await promisify(execFile)("restic", args, { cwd: site });

  const withParents = (file: string): string[] => (file === "." ? [] : [...withParents(dirname(file)), file]);
  const found = files.filter((file) => !withParents(file).some((path) => isIgnored(join(site, path))));
  expect(found).toEqual(files.filter((file) => stdout.includes(` /${file}, saved`)));
  expect(found.length).toBeLessThan(files.length);
});
