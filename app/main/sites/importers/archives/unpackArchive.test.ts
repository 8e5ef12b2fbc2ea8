import { execFileSync } from "node:child_process";
import {
  constants,
  existsSync,
  linkSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import { Header, Pax } from "tar";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { Logger } from "../../../../shared/logging.ts";
import { ZipWriter } from "../../siteArchive/ZipWriter.ts";
import { unpackArchive } from "./unpackArchive.ts";

let place: string;
let target: string;
beforeEach(() => {
  place = mkdtempSync(join(tmpdir(), "unpack-"));
  target = join(place, "sites", "shop");
  mkdirSync(target, { recursive: true });
  writeFileSync(join(place, "secret.txt"), "Sourdough");
});
afterEach(() => rmSync(place, { recursive: true }));

/** Too long to be read at once. */
const menu = Array.from({ length: 1_000_000 }, (_, index) => `Rye ${index}`).join("\n");

const logger = { warn: () => {} } as unknown as Logger;
const unpack = (archive: string) => unpackArchive(archive, target, { logger, showProgress: () => {} });
const listTarget = () => readdirSync(target, { recursive: true, encoding: "utf8" }).toSorted();

interface Entry {
  name: string;
  text?: string;
  link?: string;
}

async function zip(...entries: Entry[]): Promise<string> {
  const path = join(place, "shop.zip");
  rmSync(path, { force: true });
  await using archive = new ZipWriter(path);
  for (const { name, text, link } of entries) {
    const mode = link ? constants.S_IFLNK | 0o777 : constants.S_IFREG | 0o644;
    archive.addText({ name, mode, modified: new Date(2020, 1, 2) }, link ?? text ?? "Bread");
  }
  await archive.finish();
  return path;
}

test.each([
  ["zip", ["zip", "-qry"]],
  ["stored zip", ["zip", "-qry0"]],
  ["tar.gz", ["tar", "-czf"]],
  ["tgz", ["tar", "-czf"]],
])("a %s of other tools gives back its files, with rights, times and links", async (ending, [program, options]) => {
  const source = join(place, "source");
  mkdirSync(join(source, "café"), { recursive: true });
  writeFileSync(join(source, "café", "menu.txt"), menu);
  writeFileSync(join(source, "bake"), "#!/bin/sh", { mode: 0o755 });
  utimesSync(join(source, "bake"), 1_700_000_000, 1_700_000_000);
  linkSync(join(source, "bake"), join(source, "same"));
  symlinkSync("café/menu.txt", join(source, "today"));
  const archive = join(place, `shop.${ending.replace("stored ", "")}`);
  execFileSync(program!, [options!, archive, "."], { cwd: source });
  await unpack(archive);
  expect(listTarget()).toEqual(["bake", "café", "café/menu.txt", "same", "today"]);
  expect(readFileSync(join(target, "today"), "utf8")).toBe(menu);
  for (const name of ["bake", "same"]) {
    const { mode, mtimeMs } = statSync(join(target, name));
    expect([mode & 0o777, mtimeMs]).toEqual([0o755, 1_700_000_000_000]);
  }
});

test.each(["../secret.txt", "/secret.txt", "menu/../../../secret.txt"])(
  "an archive with a file named %s is refused",
  async (name) => {
    await expect(unpack(await zip({ name }))).rejects.toThrow("outside its own folder");
    expect(readFileSync(join(place, "secret.txt"), "utf8")).toBe("Sourdough");
    expect(listTarget()).toEqual([]);
  },
);

test.each<[string, Entry[]]>([
  ["an absolute one", [{ name: "link", link: "/etc" }]],
  ["one to the folder above", [{ name: "link", link: "../../secret.txt" }]],
  [
    "one over another link",
    [
      { name: "a/b/root", link: "../../../features" },
      { name: "a/b/link", link: "root/../../secret.txt" },
    ],
  ],
  [
    "one over a later link",
    [
      { name: "a/b/link", link: "root/../../secret.txt" },
      { name: "a/b/root", link: "../../../features" },
    ],
  ],
  ["one to nothing yet", [{ name: "link", link: "../later.txt" }]],
])("links that lead out are left out: %s", async (_case, entries) => {
  await unpack(await zip({ name: "index.php" }, ...entries));
  expect(existsSync(join(target, "index.php"))).toBe(true);
  expect(
    lstatSync(join(target, entries.find(({ name }) => name.endsWith("link"))!.name), { throwIfNoEntry: false }),
  ).toBe(undefined);
});

test.each<[string, Entry]>([
  ["file", { name: "out/leak.txt" }],
  ["link", { name: "out/leak.txt", link: "sites" }],
])("no %s gets out through a link", async (_kind, entry) => {
  await unpack(await zip({ name: "index.php" }, { name: "out", link: "../../../features" }, entry));
  expect(readdirSync(place).toSorted()).toEqual(["secret.txt", "shop.zip", "sites"]);
});

test("a file that a tar archive has twice does not come from elsewhere", async () => {
  const archive = join(place, "shop.tar.gz");
  writeFileSync(join(place, "one"), "1");
  execFileSync("ln", ["one", "two"], { cwd: place });
  const change = "--transform=flags=h;s,one,../../secret.txt,";
  execFileSync("tar", ["-cPzf", archive, change, "one", "two"], { cwd: place });
  await expect(unpack(archive)).rejects.toThrow("outside its own folder");
  expect(listTarget()).toEqual(["one"]);
});

test.each(["gnu", "pax", "ustar"])("a tar.gz in the format %s may have names in latin1", async (format) => {
  const source = join(place, "source");
  const folder = "menu".repeat(15);
  mkdirSync(join(source, folder), { recursive: true });
  const names = ["grün.txt", "grön.txt", `${folder}/${"crème".repeat(10)}.txt`];
  for (const name of names) writeFileSync(Buffer.from(join(source, name), "latin1"), name);
  symlinkSync(Buffer.from("grün.txt", "latin1"), Buffer.from(join(source, "été"), "latin1"));
  const archive = join(place, "shop.tar.gz");
  execFileSync("tar", ["-czf", archive, `--format=${format}`, "."], { cwd: source });
  await unpack(archive);
  expect(listTarget()).toEqual(["été", folder, ...names].toSorted());
  for (const name of names) expect(readFileSync(join(target, name), "utf8")).toBe(name);
  expect(readFileSync(join(target, "été"), "utf8")).toBe("grün.txt");
});

test("a tar.gz may have files of more than 8 GB, whose size is not in their header", async () => {
  const photo = Buffer.alloc(2048, "\xff\xd8", "latin1");
  const [size, header] = [new Pax({ size: photo.length }).encode()!, new Header({ path: "photo.jpg", size: 0 })];
  header.encode();
  const archive = join(place, "shop.tar.gz");
  writeFileSync(archive, gzipSync(Buffer.concat([size, header.block!, photo, Buffer.alloc(1024)])));
  await unpack(archive);
  expect(readFileSync(join(target, "photo.jpg")).equals(photo)).toBe(true);
});

test("a tar.gz of hardly anything but zeros, such as a new log of a database, is unpacked", async () => {
  const source = join(place, "source");
  mkdirSync(source);
  writeFileSync(join(source, "ib_logfile0"), "");
  truncateSync(join(source, "ib_logfile0"), 48_000_000);
  const archive = join(place, "shop.tar.gz");
  execFileSync("tar", ["-czf", archive, "."], { cwd: source });
  await unpack(archive);
  expect(statSync(join(target, "ib_logfile0")).size).toBe(48_000_000);
});

test.each(["gnu", "pax"])("a file of which a tar.gz in the format %s has only parts is refused", async (format) => {
  const source = join(place, "source");
  mkdirSync(source);
  writeFileSync(join(source, "shop.sql"), "Rye");
  truncateSync(join(source, "shop.sql"), 1_000_000);
  const archive = join(place, "shop.tar.gz");
  execFileSync("tar", [`--format=${format}`, "--sparse", "-czf", archive, "."], { cwd: source });
  await expect(unpack(archive)).rejects.toThrow("Pack the archive again without it.");
});

test("archives from Windows may have its separators and its old letters", async () => {
  const archive = await zip({ name: "gro~\\menu.txt" });
  const bytes = Buffer.from(readFileSync(archive, "latin1").replaceAll("gro~", "gro\xe1"), "latin1");
  // The system on which it was made.
  bytes[bytes.indexOf("PK\x01\x02") + 5] = 0;
  writeFileSync(archive, bytes);
  await unpack(archive);
  expect(listTarget()).toEqual(["groß", "groß/menu.txt"]);
});

test("an archive that is larger than the disk is not even begun", async () => {
  const archive = await zip(...Array.from({ length: 1000 }, (_, index) => ({ name: `${index}.txt` })));
  const bytes = readFileSync(archive);
  for (let at = bytes.indexOf("PK\u0001\u0002"); at >= 0; at = bytes.indexOf("PK\u0001\u0002", at + 1)) {
    bytes.writeUInt32LE(0xff_ff_ff_fe, at + 24);
  }
  writeFileSync(archive, bytes);
  await expect(unpack(archive)).rejects.toMatchObject({ missingBytes: expect.any(Number) });
  expect(listTarget()).toEqual([]);
});

test("damaged content is noticed", async () => {
  const archive = await zip({ name: "menu.txt", text: "Sourdough" });
  writeFileSync(archive, readFileSync(archive, "latin1").replace("Sourdough", "Sourbread"), "latin1");
  await expect(unpack(archive)).rejects.toThrow('"menu.txt" is damaged');
});
