import {
  chmodSync,
  cpSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { keepCopy, remove } from "./replacePath.mjs";

let folder: string;
let source: string;
let copy: string;

beforeEach(() => {
  const build = join(import.meta.dirname, "..", "build");
  mkdirSync(build, { recursive: true });
  folder = mkdtempSync(join(build, "copies-"));
  source = join(folder, "installed");
  copy = join(folder, "resources", "tool");
  mkdirSync(join(source, "library"), { recursive: true });
  writeFileSync(join(source, "program"), "new", { mode: 0o755 });
  writeFileSync(join(folder, "certificates"), "all");
  symlinkSync(join(folder, "certificates"), join(source, "library", "certificates"));
});
afterEach(() => remove(folder));

/** Returns the content of each file. Links have none. */
function read(path: string): Record<string, string | undefined> {
  const names = readdirSync(path, { recursive: true, encoding: "utf8" });
  const files = names.filter((name) => !lstatSync(join(path, name)).isDirectory());
  const contentOf = (file: string) => (lstatSync(file).isFile() ? readFileSync(file, "utf8") : undefined);
  return Object.fromEntries(files.map((name) => [name, contentOf(join(path, name))]));
}

const leftovers: Record<string, () => void> = {
  nothing() {},
  "a file"() {
    writeFileSync(copy, "");
  },
  "a file instead of the folder above"() {
    rmSync(dirname(copy), { recursive: true });
    writeFileSync(dirname(copy), "");
  },
  "half a copy"() {
    keepCopy(source, copy);
    rmSync(join(copy, "library"), { recursive: true });
  },
  "an older copy with other files"() {
    mkdirSync(copy);
    writeFileSync(join(copy, "program"), "old");
    writeFileSync(join(copy, "obsolete"), "");
  },
  "a copy with links to the system"() {
    cpSync(source, copy, { recursive: true, preserveTimestamps: true });
  },
  "a read-only copy"() {
    mkdirSync(join(copy, "library"), { recursive: true });
    for (const path of [join(copy, "library"), copy, dirname(copy)]) chmodSync(path, 0o500);
  },
};

test.each(Object.keys(leftovers))("where an earlier set-up has left %s, the copy is complete", (name) => {
  mkdirSync(dirname(copy));
  leftovers[name]!();
  keepCopy(source, copy);
  expect(read(copy)).toEqual({ program: "new", [join("library", "certificates")]: "all" });
  expect(statSync(join(copy, "program")).mode & 0o777).toBe(0o755);
});

test("a copy is made again only when its source has changed, and stays when that is gone", () => {
  keepCopy(source, copy);
  const { ino } = statSync(copy);
  keepCopy(source, copy);
  expect(statSync(copy).ino).toBe(ino);

  writeFileSync(join(source, "program"), "newer");
  keepCopy(source, copy);
  remove(source);
  keepCopy(source, copy);
  expect(read(copy)).toMatchObject({ program: "newer" });
});
