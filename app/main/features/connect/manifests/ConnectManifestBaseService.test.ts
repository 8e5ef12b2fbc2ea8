import { mkdirSync, mkdtempSync, rmSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { orvelLogger } from "../../../../node/orvelLogger.ts";
import type { ConnectFileInfo } from "../../../../shared/types/ConnectManifest.ts";
import { ConnectManifestBaseService } from "./ConnectManifestBaseService.ts";

const service = new ConnectManifestBaseService({ orvelLogger });
let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-manifest-"));
});

afterEach(() => {
  rmSync(folder, { recursive: true });
});

function write(path: string, content = ""): void {
  mkdirSync(dirname(join(folder, path)), { recursive: true });
  writeFileSync(join(folder, path), content);
}

test("lists what can be chosen of a site's files, each folder before its contents", async () => {
  write("wp-content/themes/own/style.css", "body {}");
  write("wp-content/themes/own/node_modules/tool/index.js");
  write("wp-admin/about.php");
  write(`back\\slash "and" é.txt`);
  utimesSync(join(folder, "wp-content/themes/own/style.css"), 1700000000.9, 1700000000.9);
  const { files } = await service._indexLocal(folder);
  expect(files.find(({ path }) => !path.startsWith("./wp-content"))?.path).toBe(`./back\\slash "and" é.txt`);
  expect(files.filter(({ path }) => path.startsWith("./wp-content")).map(({ path }) => path)).toEqual([
    "./wp-content",
    "./wp-content/themes",
    "./wp-content/themes/own",
    "./wp-content/themes/own/style.css",
  ]);
  expect(files).toHaveLength(5);
  expect(files).toContainEqual({
    type: "-",
    path: "./wp-content/themes/own/style.css",
    size: 7,
    mtime: 1700000000,
  });
});

test("follows links, but not in circles", async () => {
  write("a/file");
  write("b/file");
  symlinkSync("../b", join(folder, "a/toB"));
  symlinkSync("../a", join(folder, "b/toA"));
  symlinkSync("..", join(folder, "b/up"));
  symlinkSync("nowhere", join(folder, "broken"));
  const { files, unread } = await service._indexLocal(folder);
  expect(unread?.toSorted()).toEqual(["./a/toB/toA", "./a/toB/up", "./b/toA/toB", "./b/up", "./broken"]);
  expect(files.map(({ path, type }) => type + path).toSorted()).toEqual([
    "-./a/file",
    "-./a/toB/file",
    "-./b/file",
    "-./b/toA/file",
    "d./a",
    "d./a/toB",
    "d./a/toB/toA",
    "d./a/toB/up",
    "d./b",
    "d./b/toA",
    "d./b/toA/toB",
    "d./b/up",
  ]);
});

test("does without folders that go while the list is made, as those of caches do", async () => {
  for (const name of ["a", "b"]) {
    mkdirSync(join(folder, name));
    symlinkSync("nowhere", join(folder, name, "broken"));
  }
  // Whichever comes first removes the other one.
  const warn = (text: string) => rmSync(join(folder, text.endsWith("a/broken") ? "b" : "a"), { recursive: true });
  const busy = new ConnectManifestBaseService({ orvelLogger: { child: () => ({ warn }) } } as never);
  expect((await busy._indexLocal(folder)).unread).toHaveLength(2);
});

test("fails if the folder can't be read", async () => {
  await expect(service._indexLocal(join(folder, "missing"))).rejects.toThrow("ENOENT");
});

const index = (...files: [path: string, type?: ConnectFileInfo["type"], mtime?: number, size?: number][]) => ({
  free: null,
  files: files.map(([path, type = "-", mtime = 100, size = 1]) => ({ path: `./${path}`, type, mtime, size })),
});

test.each([
  ["same second and size", index(["a", "-", 100.2]), index(["a", "-", 100.9]), [], []],
  ["same second, other size", index(["a", "-", 100, 1]), index(["a", "-", 100, 2]), ["./a"], ["./a"]],
  ["newer in the source", index(["a", "-", 101]), index(["a"]), ["./a"], ["./a"]],
  ["newer in the destination", index(["a", "-", 99, 2]), index(["a"]), [], ["./a"]],
  ["a file in place of a folder", index(["a", "-", 101]), index(["a", "d"]), [], []],
  ["a folder in place of a file", index(["a", "d", 101]), index(["a"]), ["./a"], ["./a"]],
])("which files are added: %s", (_, source, destination, newer, all) => {
  expect(service._processIndexes(source, destination).add).toEqual(newer);
  expect(service._processIndexes(source, destination, true).add).toEqual(all);
});

test("removes nothing that is excluded or protected, nor the folders around it", () => {
  const source = index(["new", "d"], ["new/link", "l"], ["wp-admin/new.php"], ["node_modules", "d"]);
  const destination = index(
    ["old", "d"],
    ["old/file"],
    ["theme", "d"],
    ["theme/style.css"],
    ["theme/node_modules", "d"],
    ["theme/node_modules/tool.js"],
    ["wp-admin", "d"],
    ["wp-admin/about.php"],
    ["wp-content", "d"],
    ["wp-content/uploads", "d"],
    ["wp-content/uploads/photo.jpg"],
    ["wp-content/uploads/.htaccess"],
  );
  expect(service._processIndexes(source, destination)).toEqual({
    add: [],
    mkdir: ["./new"],
    ln: ["./new/link"],
    rm: ["./old", "./old/file", "./theme/style.css", "./wp-content/uploads/.htaccess"],
  });
});

test.each([
  ["could not be read", { ...index(), unread: ["./theme"] }],
  ["is a link", index(["theme", "l"])],
  ["is a file", index(["theme"])],
])("removes nothing in a folder of which the source can't tell what it holds, since there it %s", (_, source) => {
  const destination = index(["theme", "d"], ["theme/style.css"], ["theme2"]);
  expect(service._processIndexes(source, destination).rm).toEqual(["./theme2"]);
});
