import { existsSync, mkdirSync, mkdtempSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { openProfileJunction } from "./openProfileJunction.ts";

let folder: string;
let profile: string;
let junction: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-profile-"));
  profile = join(folder, "José");
  junction = join(folder, "orvelwp");
  mkdirSync(profile);
});
afterEach(() => {
  rmSync(folder, { recursive: true });
});

test("a profile whose name is not ASCII gets a junction, which the next start uses again", () => {
  expect(openProfileJunction(`${profile}/`, junction)).toEqual({ from: profile, to: junction });
  expect(openProfileJunction(profile, junction)).toEqual({ from: profile, to: junction });
});

test.each([
  ["an ordinary folder", () => mkdirSync(junction)],
  ["a link to another profile", () => symlinkSync(folder, junction)],
  ["a link to nowhere", () => symlinkSync(join(folder, "gone"), junction)],
])("%s in its place is left alone", (_case, prepare) => {
  prepare();
  expect(openProfileJunction(profile, junction)).toBeUndefined();
});

test("other profiles need none", () => {
  expect(openProfileJunction(folder, junction)).toBeUndefined();
  expect(existsSync(junction)).toBe(false);
});
