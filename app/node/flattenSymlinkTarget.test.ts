import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { flattenSymlinkTarget } from "./flattenSymlinkTarget.ts";

let dest: string;

beforeEach(() => {
  dest = mkdtempSync(join(tmpdir(), "orvel-links-"));
  mkdirSync(join(dest, "lib"));
  mkdirSync(join(dest, "bin"));
  writeFileSync(join(dest, "lib", "tool-1.2"), "tool");
  symlinkSync("tool-1.2", join(dest, "lib", "tool-1"));
});
afterEach(() => {
  rmSync(dest, { recursive: true });
});

test("a link to a link leads to the file itself", () => {
  const header = flattenSymlinkTarget(dest, { type: "symlink", name: "bin/tool", linkname: "../lib/tool-1" });
  expect(header.linkname).toBe("../lib/tool-1.2");
  symlinkSync(header.linkname, join(dest, "bin", "tool"));
  expect(readFileSync(join(dest, "bin", "tool"), "utf8")).toBe("tool");
});

test.each([
  ["a link to a file", { type: "symlink", name: "bin/tool", linkname: "../lib/tool-1.2" }],
  ["a link to what is not there yet", { type: "symlink", name: "bin/tool", linkname: "../lib/tool-2" }],
  ["a hard link", { type: "link", name: "bin/tool", linkname: "lib/tool-1" }],
])("%s stays as it is", (_case, header) => {
  expect(flattenSymlinkTarget(dest, { ...header })).toEqual(header);
});
