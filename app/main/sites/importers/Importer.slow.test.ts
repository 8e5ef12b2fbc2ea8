import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { Site } from "../../../shared/models/Site.ts";
import type { SiteMessage } from "../../../shared/types/SiteMessage.ts";
import { ZipWriter } from "../siteArchive/ZipWriter.ts";
import { SiteFixture } from "../siteProvisioner/testing/SiteFixture.ts";
import { UnfinishedSites } from "../newSites/UnfinishedSites.ts";
import { SiteChanges } from "../undo/SiteChanges.ts";
import type { ImporterServices } from "./importers.ts";
import { ImporterOrvelExport } from "./ImporterOrvelExport.ts";
import { ImporterBackupBuddy } from "./ImporterBackupBuddy.ts";
import { ImporterGeneric } from "./ImporterGeneric.ts";
import { ImporterOrvelSiteBackup } from "./ImporterOrvelSiteBackup.ts";
import { ImporterVel } from "./ImporterVel.ts";
import { ImportSiteService } from "./ImportSiteService.ts";
import type { Services } from "../../start/Services.ts";

let fixture: SiteFixture;
let services: ImporterServices;
let folder: string;
let trash: string;
/** What the import asks of the database. */
const queries: string[] = [];
const steps = { servers: async () => {}, dump: async () => {}, domain: async () => {} };
let showMessage: (message: SiteMessage | null) => void;

beforeEach(() => {
  fixture = new SiteFixture();
  queries.length = 0;
  for (const name of ["servers", "dump", "domain"] as const) steps[name] = async () => {};
  showMessage = () => {};
  fixture.messages.on("updateSiteMessage", (_event, _id, message: SiteMessage | null) => showMessage(message));
  folder = join(fixture.folder, "sites", "shop");
  trash = join(fixture.folder, "trash");
  mkdirSync(trash);
  fixture.trashItem = (path) => renameSync(path, join(trash, String(readdirSync(trash).length)));
  const values = {
    siteProvisioner: { startNewSite: () => steps.servers() },
    runSiteSQLCmd: async ({ query }: { query: string }) => {
      queries.push(query);
      return "STRICT_ALL_TABLES";
    },
    importSQLFile: (_site: unknown, file: string) => {
      queries.push(readFileSync(file, "utf8"));
      return steps.dump();
    },
    siteDatabase: {
      waitForDB: async () => true,
      getTablePrefix: async () => "wp_",
      // Only networks have other tables.
      runQuery: async (_site: unknown, query: string) => (query.includes("option_value") ? "http://old.example" : ""),
      dump: async () => {},
    },
    changeSiteDomain: { change: async () => {}, changeSiteDomainToHost: () => steps.domain() },
  };
  services = Object.create(
    fixture.services,
    Object.fromEntries(Object.entries(values).map(([name, value]) => [name, { value }])),
  ) as ImporterServices;
  Object.defineProperty(services, "siteChanges", { value: new SiteChanges(services) });
});
afterEach(() => fixture.close());

async function pack(files: Record<string, string>): Promise<string> {
  const path = join(fixture.folder, "export.zip");
  rmSync(path, { force: true });
  await using archive = new ZipWriter(path);
  for (const [name, text] of Object.entries(files))
    archive.addText({ name, mode: 0o100644, modified: new Date() }, text);
  await archive.finish();
  return path;
}

const content = { "app/public/index.php": "New", "app/sql/local.sql": "CREATE TABLE a", "app/sql/old.sql": "DROP" };
const oldSite = { orvelVersion: "6.0.0", mysql: { database: "local", user: "", password: "" } };

async function createImporter(files: Record<string, string> = content, path = folder) {
  return new ImporterOrvelExport(services, {
    site: { name: "Shop", domain: "shop.local", path },
    archivePath: await pack(files),
    importData: { type: "orvel-export", oldSite },
  });
}

/** All that anybody could find of the import. */
const listRemains = () => [
  Object.keys(fixture.services.siteData.getSites()),
  existsSync(folder) ? readdirSync(folder) : [],
  fixture.services.userData.get("unfinished-sites", null),
];

const listTrash = () =>
  readdirSync(trash, { recursive: true, encoding: "utf8" }).map((path) => path.replace(/^\d+\/?/, ""));

test("an export takes the place of what was in the folder, which goes to the trash", async () => {
  fixture.write({ [join(folder, "diary.txt")]: "Mine", [join(folder, "app", "index.php")]: "Old" });
  const canCancel = new Set<boolean>();
  showMessage = (message) => {
    if (message) canCancel.add(message.showCancel === true);
  };
  const site = await (await createImporter()).run();
  expect([...canCancel]).toEqual([true]);
  expect(readdirSync(folder)).toEqual(["app"]);
  // Other users of this machine don't get to its passwords.
  expect(statSync(folder).mode & 0o077).toBe(0);
  expect(readFileSync(join(folder, "app/public/index.php"), "utf8")).toBe("New");
  expect(listTrash()).toEqual(expect.arrayContaining(["diary.txt", "app/index.php"]));
  expect(site).toMatchObject({ name: "Shop", mysql: { database: "local", user: "root" } });
  // Of the dumps, only that of the database itself counts.
  expect(queries).toContain("CREATE TABLE a");
  expect(queries).not.toContain("DROP");
  expect(queries.at(-1)).toBe("SET GLOBAL SQL_MODE='STRICT_ALL_TABLES';");
});

test.each(["archive", "servers", "dump", "domain"])("a cancelled import leaves nothing: %s", async (step) => {
  const importer = await createImporter();
  const cancel = async () => fixture.messages.emit(`Importer.${importer.site.id}.cancel`);
  if (step === "archive") showMessage = (message) => void (message?.progressText && cancel());
  else steps[step as keyof typeof steps] = cancel;
  expect((await importer.run()).customOptions).toEqual({ cancelled: true });
  expect(listRemains()).toEqual([[], [], null]);
});

test("a site that can't move to its domain stays, with the constants of its old configuration", async () => {
  class Importer extends ImporterGeneric {
    override async installWP(): Promise<void> {
      const path = join(this.site.paths.webRoot, "wp-config.php");
      if (!existsSync(path)) fixture.write({ [path]: "<?php\n" });
    }
    override async upgradeWordPressDB(): Promise<void> {}
  }
  const banners: unknown[] = [];
  fixture.messages.on("showSiteBanner", (_event, { id }: { id: string }) => banners.push(id));
  steps.domain = () => Promise.reject(new Error("Out of flour"));
  const files = { "wp-config.php": "<?php define('BREAD', 'rye'); broken(", "wp-content/a.txt": "New", "a.sql": "" };
  await new Importer(services, {
    site: { name: "Shop", domain: "shop.local", path: folder },
    archivePath: await pack(files),
    importData: { fileDir: "./", sql: ["a.sql"] },
  }).run();
  expect(banners).toEqual(["unable-to-change-domain"]);
  expect(readFileSync(join(folder, "app/public/wp-content/a.txt"), "utf8")).toBe("New");
  expect(readFileSync(join(folder, "app/public/wp-config.php"), "utf8")).toContain("define('BREAD', 'rye');");
});

test("nobody waits for a change of domain in an import that is cancelled", async () => {
  const importer = await createImporter();
  const { promise: stopped, resolve: stop } = Promise.withResolvers<void>();
  services.siteProcessManager.stop = async () => stop();
  steps.domain = async () => {
    fixture.messages.emit(`Importer.${importer.site.id}.cancel`);
    await stopped;
    throw new Error("The database has gone.");
  };
  expect((await importer.run()).customOptions).toEqual({ cancelled: true });
  expect(listRemains()).toEqual([[], [], null]);
});

test.each([
  ["servers", "Errors while provisioning"],
  ["dump", "unable to import any SQL files"],
] as const)("a failed import puts back what was there before: %s", async (step, reason) => {
  fixture.write({ [join(folder, "diary.txt")]: "Mine" });
  steps[step] = () => Promise.reject(new Error("Out of flour"));
  await expect((await createImporter()).run()).rejects.toThrow(reason);
  expect(listRemains()).toEqual([[], ["diary.txt"], null]);
});

test("a feature enters the importer for its backups, and who gives no password gets no site", async () => {
  const service = new ImportSiteService(services as Services);
  let hasPassword = true;
  class BackupImporter extends ImporterOrvelSiteBackup {
    protected override async restoreSnapshot(targetDir: string): Promise<void> {
      fixture.write({
        [join(targetDir, "app/public/index.php")]: "From the cloud",
        [join(targetDir, "notes.txt")]: "",
      });
      if (!hasPassword) throw new Error("Backup password entry cancelled");
      fixture.write({ [join(targetDir, "app/sql/orvel-backup-addon-database-dump.sql")]: "CREATE TABLE a" });
    }
  }
  service.addImporter("ImporterOrvelSiteBackup", BackupImporter);
  const importData = { type: "orvel-backup", oldSite: { domain: "old.example" } };
  const settings = { siteName: "Shop", siteDomain: "shop.local", sitePath: folder, zip: "", importData };

  expect(await service.run(settings)).toMatchObject({ name: "Shop", path: folder });
  expect(readFileSync(join(folder, "app/public/index.php"), "utf8")).toBe("From the cloud");
  expect([queries.at(-2), readdirSync(join(folder, "app/sql"))]).toEqual(["CREATE TABLE a", []]);

  hasPassword = false;
  const other = { siteName: "Other", siteDomain: "other.local", sitePath: join(fixture.folder, "other") };
  expect(await service.run({ ...settings, ...other })).toBeUndefined();
  expect(existsSync(other.sitePath)).toBe(false);
  fixture.write({ [join(other.sitePath, "diary.txt")]: "Mine" });
  expect(await service.run({ ...settings, ...other })).toBeUndefined();
  expect(readdirSync(other.sitePath)).toEqual(["diary.txt"]);
  expect(Object.values(fixture.services.siteData.getSites()).map(({ name }) => name)).toEqual(["Shop"]);
});

test("people's own files come back after an import that the end of the application cuts short", async () => {
  const own = { [join(folder, "diary.txt")]: "Mine", [join(folder, "app", "public", "index.php")]: "Old" };
  fixture.write(own);
  steps.servers = async () => {
    globalThis.quitFlags.willQuitApp = true;
    throw new Error("The application is quitting.");
  };
  await expect((await createImporter()).run()).rejects.toThrow("Errors while provisioning");
  globalThis.quitFlags.willQuitApp = false;
  expect(readFileSync(join(folder, "app", "public", "index.php"), "utf8")).toBe("New");
  await new UnfinishedSites(services).recover();
  for (const [path, text] of Object.entries(own)) expect(readFileSync(path, "utf8")).toBe(text);
  expect(listRemains()).toEqual([[], ["app", "diary.txt"], null]);
  expect(listTrash()).not.toContain("diary.txt");
});

test("a bad archive changes nothing in the folder", async () => {
  fixture.write({ [join(folder, "diary.txt")]: "Mine" });
  await expect((await createImporter({ ...content, "../evil": "" })).run()).rejects.toThrow("Errors while extracting");
  expect(listRemains()).toEqual([[], ["diary.txt"], null]);
  expect(fixture.trashed).toEqual([]);
});

test("people's own files come back, and stay, even if the failed site can't be removed before the next start", async () => {
  const own = { [join(folder, "diary.txt")]: "Mine", [join(folder, "app", "public", "index.php")]: "Old" };
  fixture.write(own);
  const { deleteSite } = services;
  const failing = { removeSite: () => Promise.reject(new Error("Disk full")) };
  Object.defineProperty(services, "deleteSite", { value: failing, configurable: true });
  steps.servers = () => Promise.reject(new Error("Out of flour"));
  await expect((await createImporter()).run()).rejects.toThrow("Errors while provisioning");

  Object.defineProperty(services, "deleteSite", { value: deleteSite });
  await new UnfinishedSites(services).recover();
  for (const [path, text] of Object.entries(own)) expect(readFileSync(path, "utf8")).toBe(text);
  expect(listRemains()).toEqual([[], ["app", "diary.txt"], null]);
});

test("a folder that is not for one site alone is refused", async () => {
  const other = fixture.addSite("other");
  fixture.services.userData.set("settings-new-site-defaults", { sitesPath: join(fixture.folder, "all") });
  for (const path of [join(fixture.folder, "home"), join(other.path, ".."), join(fixture.folder, "all")]) {
    await expect((await createImporter(content, path)).run()).rejects.toThrow("A site needs a folder of its own");
  }
  expect(fixture.trashed).toEqual([]);
});

test.each([
  [ImporterGeneric, { sql: ["../../../home/keys.sql"] }],
  [ImporterGeneric, { sql: [], fileDir: "/etc" }],
  [ImporterGeneric, { sql: [], fileDir: "app/../../../home" }],
  [ImporterBackupBuddy, { metadata: { dat_path: "../../../home/keys.sql" } }],
])("what an archive names in another place stays there: %o %j", async (Importer, importData) => {
  const keys = join(fixture.folder, "home", "keys.sql");
  fixture.write({ [keys]: "Secret" });
  const importer = new Importer(services, {
    site: { name: "Shop", domain: "shop.local", path: folder },
    archivePath: await pack(content),
    importData,
  });
  await expect(importer.run()).rejects.toThrow("outside its own folder");
  expect(readFileSync(keys, "utf8")).toBe("Secret");
  expect(listRemains()).toEqual([[], [], null]);
});

const configuration = "<?php define('DB_NAME', 'shop_wp');";
const uninstall = { "www/wp-content/plugins/oven/uninstall.sql": "DROP TABLE" };
const older = { "www/wp-content/uploads/backups/shop.sql": "Old", "www/wp-content/uploads/shop.sql": "Older" };

test.each<[string, Record<string, string>, string[]]>([
  ["that wp-config.php names", { "mysql/shop_wp.sql": "Shop", "www/blog.sql": "Blog", ...older }, ["Shop"]],
  [
    "that wp-config.php names, and not the one that a plugin has made earlier",
    { "mysql/shop_wp.sql": "Shop", "www/wp-content/uploads/shop_wp.sql": "Old" },
    ["Shop"],
  ],
  ["outside the content", { "www/a.sql": "Shop", "b/a.sql": "More", ...older, ...uninstall }, ["More", "Shop"]],
  ["that a plugin has made", { ...older, ...uninstall }, ["Old", "Older"]],
  ["of a plugin, when there is no other", uninstall, ["DROP TABLE"]],
])("of the dumps in an archive, only the one counts %s", async (_case, dumps, expected) => {
  const { sql, webRoot } = new Site({ path: folder }).paths;
  const importer = new ImporterGeneric(services, {
    site: { name: "Shop", domain: "shop.local", path: folder },
    archivePath: await pack({ "www/wp-config.php": configuration, "www/wp-content/index.php": "", ...dumps }),
    importData: { sql: Object.keys(dumps), fileDir: "www/" },
  });
  steps.servers = async () => {
    const contents = readdirSync(sql).map((name) => readFileSync(join(sql, name), "utf8"));
    expect(contents.toSorted()).toEqual(expected);
    // There anybody could fetch them.
    expect(readdirSync(webRoot)).toEqual(["wp-config.php", "wp-content"]);
    importer.cancel();
  };
  await importer.run();
  expect.assertions(2);
});

test("a backup takes no dumps from beside its own folder", async () => {
  fixture.write({ [join(folder, "mine.sql")]: "Mine" });
  const importer = new ImporterBackupBuddy(services, {
    site: { name: "Shop", domain: "shop.local", path: folder },
    archivePath: await pack({ "./": "", "dump.sql": "CREATE TABLE a" }),
    importData: { metadata: { dat_path: "./" } },
  });
  steps.servers = async () => {
    expect(readdirSync(join(folder, "app", "sql"))).toEqual(["dump.sql"]);
    importer.cancel();
  };
  await importer.run();
  expect(readdirSync(folder)).toEqual(["mine.sql"]);
});

test("a pull leaves the places in a site's own configuration alone, because they are on this machine", async () => {
  class Importer extends ImporterVel {
    override async installWP(): Promise<void> {}
  }
  const site = fixture.addSite("shop", { mysql: { database: "local", user: "root", password: "" } });
  const path = join(site.paths.webRoot, "wp-config.php");
  const definition = "\ndefine('WP_DEBUG_LOG', '/home/bea/shop.log');\n";
  fixture.write({ [path]: `<?php\n$table_prefix = 'wp_';${definition}` });
  await new Importer(services, { site, archivePath: "", importData: {} }).run();
  expect(readFileSync(path, "utf8")).toContain(definition);
});

test("an existing site is as it was when the import into it fails", async () => {
  const site = fixture.addSite("shop", { mysql: { database: "local", user: "root", password: "" } });
  const own = { [join(site.paths.webRoot, "index.php")]: "Old", [join(site.paths.sql, "local.sql")]: "Old" };
  fixture.write(own);
  const importer = new ImporterGeneric(services, {
    site,
    archivePath: await pack({ ...content, "app/public/wp-includes/version.php": "<?php" }),
    importData: { fileDir: "app/public", sql: ["app/sql/local.sql"] },
  });
  steps.dump = async () => {
    expect(readFileSync(join(site.paths.webRoot, "index.php"), "utf8")).toBe("New");
    throw new Error("Out of flour");
  };
  await expect(importer.runExisting()).rejects.toThrow("Couldn't install Site");
  for (const [path, text] of Object.entries(own)) expect(readFileSync(path, "utf8")).toBe(text);
  expect([Object.keys(fixture.services.siteData.getSites()), readdirSync(folder)]).toEqual([["shop"], ["app"]]);
  expect(fixture.trashed).toEqual([]);
});
