import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import { create } from "tar";
import { expect, test } from "vitest";
import { orvelLogger } from "../../../../node/orvelLogger.ts";
import type { SyncInstructions } from "../../../../shared/types/ConnectManifest.ts";
import { PushedContent } from "./PushedContent.ts";
import { readFolder } from "../testing/readFolder.ts";

const none: SyncInstructions = { add: [], rm: [], ln: [], mkdir: [] };

test("what has gone since it was listed is left out, and what is still here is not deleted there", async () => {
  const folder = mkdtempSync(join(tmpdir(), "orvel-push-"));
  const site = join(folder, "site");
  mkdirSync(site);
  const longName = `${"é".repeat(60)} \\ 'menu'.txt`;
  for (const name of [longName, "back.txt"]) writeFileSync(join(site, name), name);
  execFileSync("mkfifo", [join(site, "pipe")]);
  symlinkSync(join(folder, "drive"), join(site, "linked"));
  const add = [`./${longName}`, "./gone.txt", "./pipe"];
  const rm = ["./linked", "./linked/style.css", "./back.txt", "./old", "./old/page.php"];
  const content = new PushedContent(site, { ...none, add, rm }, undefined, orvelLogger);
  expect(content.measure()).toBeGreaterThan(0);
  const received = join(folder, "received");
  mkdirSync(received);
  writeFileSync(join(folder, "archive"), await buffer(create({}, [content.readEntries()])));
  execFileSync("tar", ["-xf", "../archive"], { cwd: received });
  const { ".connect-manifest.json": manifest, ...files } = readFolder(received);
  expect(files).toEqual({ [longName]: longName });
  expect(JSON.parse(manifest!)).toEqual({ ...none, add: [`./${longName}`], rm: ["./old", "./old/page.php"] });
  rmSync(folder, { recursive: true });
});

test("a site whose drive is gone is not taken for one without these files", () => {
  const folder = join(tmpdir(), "orvel-no-drive");
  const content = new PushedContent(folder, { ...none, add: ["./a.txt"], rm: ["./b.txt"] }, undefined, orvelLogger);
  expect(() => content.measure()).toThrow("orvel-no-drive");
  expect(() => [...content.readEntries()]).toThrow("orvel-no-drive");
});

test("no list reaches files outside the site", () => {
  const content = new PushedContent(tmpdir(), { ...none, add: ["./../etc/hostname"] }, undefined, orvelLogger);
  expect(() => content.measure()).toThrow("outside");
  expect(() => [...content.readEntries()]).toThrow("outside");
});
