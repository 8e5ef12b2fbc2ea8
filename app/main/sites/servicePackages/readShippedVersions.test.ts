import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { readShippedVersions } from "./readShippedVersions.ts";

test("new sites take what ships, of several versions the newest", () => {
  const folder = mkdtempSync(join(tmpdir(), "orvel-shipped-"));
  expect(readShippedVersions(folder)).toEqual({});
  for (const name of ["php-8.2.29+1", "php-8.2.29+10", "php-8.1.30+20", "nginx-1.22.1+0", "README.md", "notes-new"]) {
    mkdirSync(join(folder, "vuzereror-services", name), { recursive: true });
  }
  expect(readShippedVersions(folder)).toEqual({
    php: { binVersion: "8.2.29", version: "8.2.29+10" },
    nginx: { binVersion: "1.22.1", version: "1.22.1+0" },
  });
  rmSync(folder, { recursive: true });
});
