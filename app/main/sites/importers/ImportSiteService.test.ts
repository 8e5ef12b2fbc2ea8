import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { defaultImportHelpDocLink } from "../../../shared/analytics/helpLinks.ts";
import { Site } from "../../../shared/models/Site.ts";
import type { ImportSiteSettings } from "../../../shared/types/ImportSiteSettings.ts";
import type { Services } from "../../start/Services.ts";
import { SiteFixture } from "../siteProvisioner/testing/SiteFixture.ts";
import { ImportExtractionError, ImportProvisionError } from "./importErrors.ts";
import type { ImporterSettings, Importers, ImporterServices } from "./importers.ts";
import { ImportSiteService } from "./ImportSiteService.ts";

let fixture: SiteFixture;
let service: ImportSiteService;
/** Stands in for all importers, and gets the name and the settings of the one that was picked. */
const runImporter = vi.fn<(name: string, settings: ImporterSettings) => Site>();
const stages: string[] = [];
const toasts: unknown[] = [];

beforeEach(() => {
  fixture = new SiteFixture();
  for (const list of [stages, toasts]) list.length = 0;
  runImporter.mockReset().mockImplementation((_name, { site }) => new Site({ ...site, id: "new", services: {} }));
  fixture.messages.on("showToast", (_event, toast) => toasts.push(toast));
  const analyticsV2 = {
    trackEventWithStatus: (event: string, properties?: object) => (stage?: string) =>
      void stages.push(`${event} ${stage} ${Object.values(properties!).join()}`),
  };
  const createImporter = (name: string) =>
    class {
      readonly settings: ImporterSettings;
      constructor(_services: ImporterServices, settings: ImporterSettings) {
        this.settings = settings;
      }
      run = async () => runImporter(name, this.settings);
      runExisting = this.run;
    };
  const names = ["ImporterGeneric", "ImporterOrvelSiteBackup", "ImporterConnectV2", "ImporterVel"];
  const importers = Object.fromEntries(names.map((name) => [name, createImporter(name)])) as unknown as Importers;
  const services = Object.create(fixture.services, { analyticsV2: { value: analyticsV2 } }) as Services;
  service = new ImportSiteService(services, importers);
});
afterEach(() => fixture.close());

const settingsOf = (type: string, more: Partial<ImportSiteSettings> = {}): ImportSiteSettings => ({
  siteName: "Shop",
  siteDomain: "shop.local",
  sitePath: join(fixture.folder, "sites", "shop"),
  zip: "/shop.zip",
  importData: { type },
  ...more,
});

test.each(["generic-archive", "wpferrow-export"])("an archive of the type %s becomes a site", async (type) => {
  const settings = settingsOf(type, { phpVersion: "8.2.1", importData: { type, oldSite: { xdebugEnabled: true } } });
  expect(await service.run(settings)).toMatchObject({ id: "new", name: "Shop" });
  expect(runImporter).toHaveBeenCalledExactlyOnceWith("ImporterGeneric", {
    site: {
      name: "Shop",
      domain: "shop.local",
      path: settings.sitePath,
      phpVersion: "8.2.1",
      xdebugEnabled: true,
    },
    archivePath: "/shop.zip",
    importData: settings.importData,
  });
  expect(toasts).toEqual([{ toastTrigger: "import", toastType: "success" }]);
  expect(stages).toEqual([`v2_site_import start ${type}`, `v2_site_import success ${type}`]);
});

test("of a cancelled import nobody hears", async () => {
  runImporter.mockReturnValue(new Site({ services: {}, customOptions: { cancelled: true } }));
  expect(await service.run(settingsOf("generic-archive"))).toBeUndefined();
  expect([toasts, stages]).toEqual([[], ["v2_site_import start generic-archive"]]);
});

test.each([
  ["an importer that fails", "generic-archive", {}, "No space left."],
  [
    "an archive whose importer is still to come",
    "backupbuddy",
    {},
    "This version of Orvel can't import sites of this kind yet.",
  ],
])("the user learns of %s, and where to find help", async (_case, type, more, message) => {
  runImporter.mockImplementation(() => {
    throw new Error("No space left.");
  });
  expect(await service.run(settingsOf(type, more))).toBeUndefined();
  const link = defaultImportHelpDocLink;
  expect(toasts).toEqual([
    { toastTrigger: "import", toastType: "error", message: { message: `${message} See: `, link } },
  ]);
  expect(stages).toEqual([`v2_site_import start ${type}`, `v2_site_import failure ${type}`]);
});

test("of a full disk people read in plain words", async () => {
  runImporter.mockImplementation(() => {
    const originalError = new Error("ENOSPC: no space left on device, write");
    throw new ImportProvisionError("Errors while provisioning", { originalError });
  });
  await service.run(settingsOf("generic-archive"));
  expect(toasts).toMatchObject([{ message: { message: "The disk is full. See: " } }]);
});

test.each([
  [ImportExtractionError, "Please review the log.", "Please review the log. The archive is protected by a password."],
  [ImportProvisionError, "Please review the log", "Please review the log: The archive is protected by a password."],
])("what has gone wrong is followed by its first reason: %o", async (ImportError, message, expected) => {
  runImporter.mockImplementation(() => {
    const reason = new Error("The archive is protected by a password.\nat line 1");
    throw new ImportError(message, { originalError: new Error("No entry", { cause: reason }) });
  });
  await service.run(settingsOf("generic-archive"));
  expect(toasts).toMatchObject([{ message: { message: `${expected} See: ` } }]);
});

test("a reason stands there once", async () => {
  runImporter.mockImplementation(() => {
    throw new ImportExtractionError("There is not enough space.", { originalError: undefined });
  });
  await service.run(settingsOf("generic-archive"));
  expect(toasts).toMatchObject([{ message: { message: "There is not enough space. See: " } }]);
});

test.each([{ type: "toString" }, {}, undefined])("people learn that %j is no archive", async (importData) => {
  const notAdded = new Promise((resolve) => fixture.messages.on("siteNotAdded", (_event, name) => resolve(name)));
  expect(await service.run({ ...settingsOf(""), importData } as ImportSiteSettings)).toBeUndefined();
  expect(toasts).toMatchObject([{ message: { message: "Importer type not recognized. See: " } }]);
  // The sheet waits for it.
  expect(await notAdded).toBe("Shop");
  expect(stages).toEqual([]);
});

test.each([
  [{ source: "connect_tab", provider: "dropbox" }, "connect_tab,dropbox"],
  [{ source: "sidebar", provider: "floppy" }, "unknown,unknown"],
])("sites out of backups are counted by themselves too: %j", async (metadata, properties) => {
  await service.run(settingsOf("orvel-backup", { importData: { type: "orvel-backup", metadata } }));
  const ofBackups = stages.filter((stage) => stage.startsWith("v2_backup"));
  expect(ofBackups).toEqual(["start", "success"].map((stage) => `v2_backup_site_created ${stage} ${properties}`));
});

test("a site from a hosting platform brings what is known of it there", async () => {
  const site = fixture.addSite("shop", { phpVersion: "7.4.1" });
  await service.connectVel(settingsOf("orvel-vel"), site).run();
  const [name, settings] = runImporter.mock.lastCall!;
  expect([name, settings.site.id, settings.site.domain, settings.site.phpVersion]).toEqual([
    "ImporterVel",
    "shop",
    "shop.local",
    undefined,
  ]);

  const wordpress = {
    version: "6.9",
    db_prefix: "wp7_",
    multisite: true,
    multisite_subdomains: false,
    multisite_path: "/",
    multisite_site_id: 1,
    multisite_blog_id: 2,
  };
  const remoteSite = { primary_domain_url: "shop.example", wordpress };
  await service.connectV2({ site, remoteSite, dump: "/shop.sql" }).runExisting();
  expect(runImporter).toHaveBeenLastCalledWith("ImporterConnectV2", {
    archivePath: "",
    site,
    importData: {
      oldSite: { domain: "shop.example" },
      wpVersion: "6.9",
      multiSiteInfo: { multisite: true, subdomains: false, path: "/", domain: "shop.local", siteID: 1, blogID: 2 },
      metadata: { table_prefix: "wp7_", remoteSite, importSql: true },
      sql: ["/shop.sql"],
    },
  });
});
