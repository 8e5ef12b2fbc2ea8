import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { maybeCopyBundledServices } from "./maybeCopyBundledServices.ts";

let resources: string;
let userData: string;

beforeEach(() => {
  resources = mkdtempSync(join(tmpdir(), "orvel-resources-"));
  userData = mkdtempSync(join(tmpdir(), "orvel-data-"));
});
afterEach(() => {
  rmSync(resources, { recursive: true, force: true });
  rmSync(userData, { recursive: true, force: true });
});

/** `php-8.2.29+1 linux darwin` is a package with the programs of two platforms. */
function fill(place: string, packages: string[]): void {
  for (const [name = "", ...platforms] of packages.map((each) => each.split(" "))) {
    const path = join(place, "vuzereror-services", name);
    mkdirSync(join(path, "bin"), { recursive: true });
    writeFileSync(join(path, "package.json"), place);
    for (const platform of platforms) mkdirSync(join(path, "bin", platform));
  }
}

const markPath = () => join(userData, "vuzereror-services", ".copying");
const packages = () => {
  const folder = join(userData, "vuzereror-services");
  const names = readdirSync(folder).filter((name) => name !== basename(markPath()));
  return names.map((name) => [name, ...readdirSync(join(folder, name, "bin"))].join(" "));
};
const isCopied = (name: string) =>
  readFileSync(join(userData, "vuzereror-services", name, "package.json"), "utf8") === resources;

test.each([
  ["nothing", [], ["php-8.2.29+1 linux"], ["php-8.2.29+1 linux"]],
  ["an older build", ["php-8.2.29+0 linux"], ["php-8.2.29+1 linux"], ["php-8.2.29+1 linux"]],
  ["a build without number", ["php-8.2.29 linux"], ["php-8.2.29+0 linux"], ["php-8.2.29 linux"]],
  ["a newer build", ["php-8.2.29+2 linux"], ["php-8.2.29+1 linux"], ["php-8.2.29+2 linux"]],
  [
    "a newer build for others",
    ["php-8.2.29+2 darwin"],
    ["php-8.2.29+1 linux"],
    ["php-8.2.29+1 linux", "php-8.2.29+2 darwin"],
  ],
  ["the same build for others", ["mysql-8.4.0+2 darwin"], ["mysql-8.4.0+2 linux"], ["mysql-8.4.0+2 darwin linux"]],
  ["the only build that runs here", ["php-8.2.29+0 linux"], ["php-8.2.29+1 darwin"], ["php-8.2.29+0 linux"]],
  [
    "builds on both sides",
    ["php-8.2.29+0 linux", "php-8.2.29+2 linux"],
    ["php-8.2.29+1 linux"],
    ["php-8.2.29+2 linux"],
  ],
  [
    "other versions",
    ["php-8.1.0+3 linux"],
    ["php-8.2.29+0 linux", "readme"],
    ["php-8.1.0+3 linux", "php-8.2.29+0 linux"],
  ],
])("beside %s (%j) the shipped %j give %j", async (_, existing, shipped, expected) => {
  fill(resources, shipped);
  fill(userData, existing);
  await maybeCopyBundledServices(resources, userData, "linux");
  expect(packages()).toEqual(expected);
});

test("what is in place is not copied again, and the rest of a copy that was cut short goes", async () => {
  fill(resources, ["php-8.2.29+1 linux", "nginx-1.26.1+0 linux"]);
  fill(userData, ["php-8.2.29+1 linux .unfinished-abc", ".unfinished-abc"]);
  await maybeCopyBundledServices(resources, userData, "linux");
  expect(packages()).toEqual(["nginx-1.26.1+0 linux", "php-8.2.29+1 linux"]);
  expect([isCopied("nginx-1.26.1+0"), isCopied("php-8.2.29+1")]).toEqual([true, false]);
});

test("a copy that a power failure may have emptied is made again", async () => {
  fill(resources, ["php-8.2.29+1 linux", "apache-2.4.62+1 linux"]);
  fill(userData, ["php-8.2.29+1 linux", "nginx-1.26.1+0 linux"]);
  await maybeCopyBundledServices(resources, userData, "linux");
  // The disk does not have Apache yet.
  expect([existsSync(markPath()), isCopied("php-8.2.29+1")]).toEqual([true, false]);
  await vi.waitUntil(() => !existsSync(markPath()), 30_000);

  writeFileSync(markPath(), "");
  await maybeCopyBundledServices(resources, userData, "linux");
  expect([isCopied("php-8.2.29+1"), isCopied("nginx-1.26.1+0")]).toEqual([true, false]);
});

test("programs whose package has never come take no package's place", async () => {
  fill(resources, ["php-8.2.29+1 linux"]);
  fill(userData, ["php-8.2.29+0 linux", "php-8.2.29+2 linux"]);
  rmSync(join(userData, "vuzereror-services", "php-8.2.29+2", "package.json"));
  await maybeCopyBundledServices(resources, userData, "linux");
  expect(packages()).toEqual(["php-8.2.29+1 linux", "php-8.2.29+2 linux"]);
});

test("a copy that fails leaves what was there, and nothing of its own", async () => {
  fill(resources, ["php-8.2.29+1 linux"]);
  fill(userData, ["php-8.2.29+0 linux"]);
  // Where the copy is to go there is a file, which no folder can replace.
  writeFileSync(join(userData, "vuzereror-services", "php-8.2.29+1"), "");
  await expect(maybeCopyBundledServices(resources, userData, "linux")).rejects.toThrow("ENOTDIR");
  expect(readdirSync(join(userData, "vuzereror-services"))).toEqual([".copying", "php-8.2.29+0", "php-8.2.29+1"]);
  expect(existsSync(join(userData, "vuzereror-services", "php-8.2.29+0", "package.json"))).toBe(true);
});

test("without its folders it says what is missing", async () => {
  await expect(maybeCopyBundledServices()).rejects.toThrow("The required paths were not provided");
  await expect(maybeCopyBundledServices(resources, userData)).rejects.toThrow("ENOENT");
});
