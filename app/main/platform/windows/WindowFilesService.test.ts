import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { WindowFilesService } from "./WindowFilesService.ts";

const service = new WindowFilesService({ addIpcAsyncListener: () => {} });
let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "site-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

test("a folder for a new site is told by what it holds, and a file is none", async () => {
  const inspect = (name: string) => service.inspectSiteFolder(join(folder, name));
  mkdirSync(join(folder, "shop", "conf"), { recursive: true });
  mkdirSync(join(folder, "empty"));
  writeFileSync(join(folder, "notes"), "");
  expect([await inspect("missing"), await inspect("empty/"), await inspect(""), await inspect("shop")]).toEqual([
    { isEmpty: true, hasSiteData: false },
    { isEmpty: true, hasSiteData: false },
    { isEmpty: false, hasSiteData: false },
    { isEmpty: false, hasSiteData: true },
  ]);
  await expect(inspect("notes")).rejects.toThrow("ENOTDIR");
});
