/*
 * Runs the add-ons' file functions on a real temporary folder, mixing the promise-based and the
 * synchronous ones. The steps build on each other: later expectations depend on what earlier ones
 * copied, moved or left behind.
 */
import { mkdtempSync, readlinkSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { fileSystem, fileSystemToolkit } from "./fileSystem.ts";

test("add-ons copy, move, find and remove files, and read and write JSON", async () => {
  const folder = mkdtempSync(join(tmpdir(), "orvel-files-"));
  const at = (...names: string[]) => join(folder, ...names);

  fileSystemToolkit.write(at("a", "b", "one.json"), { one: 1 });
  symlinkSync("one.json", at("a", "b", "link.json"));
  await fileSystem.copy(at("a"), at("copy"));
  // The link keeps its relative text. By default, Node would rewrite it to an absolute path into
  // the source folder.
  expect(readlinkSync(at("copy", "b", "link.json"))).toBe("one.json");
  await fileSystem.move(at("copy", "b", "one.json"), at("new", "two.json"));
  fileSystemToolkit.move(at("new", "two.json"), at("newer", "two.json"));
  expect(fileSystemToolkit.read(at("newer", "two.json"), "json")).toEqual({ one: 1 });
  expect(fileSystemToolkit.read(at("new", "two.json"))).toBeUndefined();

  await fileSystem.ensureDir(at("c", "d"));
  await fileSystem.writeJson(at("c", "d", "three.json"), [3]);
  expect(await fileSystem.readJson(at("c", "d", "three.json"))).toEqual([3]);
  expect(fileSystem.readFileSync(at("c", "d", "three.json"), "utf8")).toBe("[3]");
  // Both `link.json` entries match the pattern but are left out, because a link doesn't count as a
  // file here. The result is sorted since the order of reading isn't part of what is tested.
  const found = fileSystemToolkit.find(folder, { matching: "*.json" });
  expect(found.toSorted()).toEqual([at("a", "b", "one.json"), at("c", "d", "three.json"), at("newer", "two.json")]);

  await fileSystem.remove(at("a"));
  expect(["a", "c", "c/d/three.json"].map((name) => fileSystemToolkit.exists(at(name)))).toEqual([
    false,
    "dir",
    "file",
  ]);
  rmSync(folder, { recursive: true });
});
