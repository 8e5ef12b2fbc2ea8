import { execFileSync } from "node:child_process";
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { processContext } from "../../../../shared/processContext.ts";
import type { ImportData } from "../../../../shared/types/ImportSiteSettings.ts";
import type { SitesFloor } from "../../SitesFloor.ts";
import { VuzererorServicesService } from "../../servicePackages/VuzererorServicesService.ts";
import { importGetManifest } from "./importGetManifest.ts";

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "manifest-"));
  processContext.shellPaths = { appPath: folder, resourcesPath: folder, userDataPath: folder };
  await mkdir(join(folder, "app"));
  await writeFile(join(folder, "app", "index.php"), "<?php\n".repeat(1000));
});
afterEach(() => rm(folder, { recursive: true }));

const importData = { type: "orvel-blueprint" };
const available = {
  php: { "8.3.10": {}, "8.2.29": {} },
  mysql: { "8.0.35": {}, "8.0.16": {}, "5.7.28": {} },
  nginx: { "1.26.1": {}, "1.18.0": {} },
  apache: { "2.4.43": {} },
};
const vuzererorServices = new VuzererorServicesService();
vuzererorServices.getServices = async () => available as never;
const siteData = { getSites: () => ({}) } as SitesFloor["siteData"];
const getManifest = (archive: string, data: ImportData = importData) =>
  importGetManifest({ siteData, vuzererorServices }, archive, data);

const services = {
  php: { version: "8.2.29", role: "php" },
  nginx: { version: "1.26.1", role: "http" },
  mariadb: { version: "10.11.18", role: "db" },
};

async function pack(record: string, text: string, ...options: string[]): Promise<string> {
  await writeFile(join(folder, record), text);
  const archive = join(folder, "blueprint.zip");
  // Without a reader, writing the note could fail.
  const input = options.includes("-z") ? "A note at the end" : undefined;
  execFileSync("zip", ["-qr", ...options, archive, "app", record], { cwd: folder, input });
  return archive;
}

test.each([
  ["compressed", "orvel-site.json", []],
  ["stored, with a comment", "orvel-site.json", ["-0", "-z"]],
  ["for huge archives", "orvel-site.json", ["-fz"]],
  ["of an older version", "quillmark-site.json", []],
])("a new site runs on what the old one did, from an archive that is %s", async (_kind, record, options) => {
  const oldSite = {
    id: "old",
    name: "Café No. 1",
    domain: "cafe.example",
    multiSite: "ms-subdir",
    environment: "custom",
    services,
  };
  const archive = await pack(record, JSON.stringify(oldSite), ...options);
  expect(await getManifest(archive)).toMatchObject({
    importData: { ...importData, oldSite },
    zip: archive,
    siteName: "Café No. 1",
    siteDomain: "cafe.local",
    sitePath: "~/Orvel Sites/caf--no--1",
    phpVersion: "8.2.29",
    database: "mariadb-10.11.18",
    webServer: "nginx-1.26.1",
    environment: "custom",
    multiSite: "ms-subdir",
    customOptions: {},
  });
});

test("a record from before there were services names its versions itself", async () => {
  const archive = await pack(
    "orvel-site.json",
    '{"name":"Old","domain":"old.example","phpVersion":"5.6.0","mysqlVersion":"5.6.20"}',
  );
  expect(await getManifest(archive)).toMatchObject({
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
  await expect(getManifest(await create())).rejects.toThrow(reason);
});

test.each([
  ["backup-20230115-mysite.zip", "mysite", "mysite"],
  ["My Site_backup.tar.gz", "My Site", "my-site"],
  ["0123456789abcdef0123456789abcdef_Shop-archive.tgz", "Shop", "shop"],
  ["東京.zip", "東京", "site"],
])("a site without a description is named after its archive: %s", async (name, siteName, folderName) => {
  expect(await getManifest(`/downloads/${name}`, { type: "generic-archive" })).toMatchObject({
    siteName,
    siteDomain: `${folderName}.local`,
    sitePath: `~/Orvel Sites/${folderName}`,
  });
});

const mariaDb = "5.5.5-10.11.18-MariaDB-1:10.11.18+maria~ubu2004";
test.each([
  [{}, ["php", "mysql", "nginx-1.26.1"]],
  [{ php: "8.2.1-4+deb", mysql: "5.7.39-42-log", apache: undefined }, ["8.2.29", "mysql-5.7.28", "apache-2.4.43"]],
  [{ php: "7.3.33-4+0~2022", mysql: "8.1.0", nginx: "1.16.0" }, ["7.3.33", "mysql-8.1.0", "nginx-1.26.1"]],
  [{ mariadb: mariaDb, mysql: "8.0.16" }, ["php", "mariadb-10.11.18", "nginx-1.26.1"]],
  [{ mariadb: "10.11.18" }, ["php", "mysql-10.11.18", "nginx-1.26.1"]],
  [{ mariadb: undefined }, ["php", "mariadb", "nginx-1.26.1"]],
])("the site of a migration export gets what is closest to %j", async (versions, [phpVersion, database, webServer]) => {
  const oldServices = Object.fromEntries(Object.entries(versions).map(([name, version]) => [name, { name, version }]));
  // None of these letters can be in the name of a folder.
  const record = { name: "Хлеб", domain: "https://bread.example", wpVersion: "6.1.1", services: oldServices };
  const archive = await pack("wpferrow-export.json", JSON.stringify(record));
  expect(await getManifest(archive, { type: "wpferrow-export" })).toMatchObject({
    importData: { type: "wpferrow-export", sql: ["database.sql"], fileDir: "files", wpVersion: "6.1.1" },
    siteName: "Хлеб",
    siteDomain: "bread.local",
    sitePath: "~/Orvel Sites/bread",
    phpVersion,
    database,
    webServer,
  });
});
