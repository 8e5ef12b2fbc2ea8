import { execFileSync } from "node:child_process";
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { importGetManifest } from "./importGetManifest.ts";

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "manifest-"));
  await mkdir(join(folder, "app"));
  await writeFile(join(folder, "app", "index.php"), "<?php\n".repeat(1000));
});
afterEach(() => rm(folder, { recursive: true }));

const importData = { type: "orvel-blueprint" };
const services = {
  php: { version: "8.2.29", role: "php" },
  nginx: { version: "1.26.1", role: "http" },
  mariadb: { version: "10.11.18", role: "db" },
};

async function pack(record: string, text: string, ...options: string[]): Promise<string> {
  await writeFile(join(folder, record), text);
  const archive = join(folder, "blueprint.zip");
  execFileSync("zip", ["-qr", ...options, archive, "app", record], { cwd: folder, input: "A note at the end" });
  return archive;
}

test.each([
  ["compressed", "orvel-site.json", []],
  ["stored, with a comment", "orvel-site.json", ["-0", "-z"]],
  ["for huge archives", "orvel-site.json", ["-fz"]],
  ["of an older version", "quillmark-site.json", []],
])("a new site runs on what the old one did, from an archive that is %s", async (_kind, record, options) => {
  const oldSite = { id: "old", name: "Café", multiSite: "ms-subdir", environment: "custom", services };
  const archive = await pack(record, JSON.stringify(oldSite), ...options);
  expect(await importGetManifest(archive, importData)).toEqual({
    importData: { ...importData, oldSite },
    zip: archive,
    phpVersion: "8.2.29",
    database: "mariadb-10.11.18",
    webServer: "nginx-1.26.1",
    environment: "custom",
    multiSite: "ms-subdir",
    customOptions: {},
  });
});

test("a record from before there were services names its versions itself", async () => {
  const archive = await pack("orvel-site.json", '{"name":"Old","phpVersion":"5.6.0","mysqlVersion":"5.6.20"}');
  expect(await importGetManifest(archive, importData)).toMatchObject({
    phpVersion: "5.6.0",
    database: "mysql-5.6.20",
    environment: "tarnwell",
  });
});

test.each([
  ["without a record", () => pack("other.json", "{}"), /doesn't say which site/],
  ["with a broken record", () => pack("orvel-site.json", "{"), /damaged/],
  ["that is no archive", () => Promise.resolve(join(folder, "app", "index.php")), /not a zip archive/],
])("a file %s is refused", async (_kind, create, reason) => {
  await expect(importGetManifest(await create(), importData)).rejects.toThrow(reason);
});
