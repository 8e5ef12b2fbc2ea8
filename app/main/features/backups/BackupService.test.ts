import {
  chmodSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
} from "node:fs";
import { dirname, join, resolve } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";
import { SiteFixture } from "../../sites/siteProvisioner/testing/SiteFixture.ts";
import { BackupService } from "./BackupService.ts";
import { dumpPath } from "./backupContent.ts";

const account = { provider: "dropbox" as const, accountId: "dbid:AAA" };

let fixture: SiteFixture;
let service: BackupService;
let site: Site;
/** Stands for the user's storage. */
let storage: string;
let rows: string;
let toasts: string[];
/** Of the password prompts. */
let answers: { submitted: boolean; password?: string }[];

beforeEach(() => {
  fixture = new SiteFixture();
  processContext.shellPaths!.resourcesPath = resolve("extraResources");
  storage = join(fixture.folder, "storage");
  mkdirSync(storage);
  vi.stubEnv("RCLONE_CONFIG_DROPBOX_TYPE", "alias");
  vi.stubEnv("RCLONE_CONFIG_DROPBOX_REMOTE", storage);
  toasts = [];
  answers = [];
  fixture.messages.on("showToast", (_event, { message }: { message: string }) => toasts.push(message));
  fixture.messages.on("backup:requestPassword", (_event, _request, replyChannel: string) => {
    queueMicrotask(() => fixture.messages.emitJson(replyChannel, JSON.stringify([answers.shift()])));
  });
  const provider = {
    getAccount: () => ({ id: account.accountId, email: "ann@shop.example" }),
    getAccounts: () => [{ id: account.accountId, email: "ann@shop.example" }],
    getClientId: () => "client",
    getValidAccessToken: async () => "token",
  };
  const siteDatabase = {
    waitForDB: async () => true,
    dump: async (_site: Site, path: string) => fixture.write({ [path]: readFileSync(rows, "utf8") }),
  };
  const services = Object.create(fixture.services, {
    dropbox: { value: provider },
    googleDrive: { value: { ...provider, getAccounts: () => [] } },
    siteDatabase: { value: siteDatabase },
    runSiteSQLCmd: { value: async () => "" },
    importSQLFile: {
      value: async (_site: Site, path: string) => fixture.write({ [rows]: readFileSync(path, "utf8") }),
    },
    changeSiteDomain: { value: { changeSiteDomainToHost: async () => {} } },
  }) as SiteFixture["services"];
  service = new BackupService(services);
  site = fixture.addSite("shop", { mysql: { database: "local", user: "root", password: "secret" } });
  rows = join(site.paths.runData, "mysql", "data", "rows");
  fixture.write({
    [rows]: "old rows",
    [join(site.longPath, "conf", "php.ini")]: "own",
    [join(site.paths.webRoot, "index.php")]: "old",
    [join(site.paths.webRoot, "wp-content", "uploads", "cake [1].jpg")]: "old",
    [join(site.paths.webRoot, "wp-content", "cache", "page.html")]: "old",
  });
  symlinkSync("../index.php", join(site.paths.webRoot, "wp-content", "link"));
  fixture.running.add("shop");
});
afterEach(() => {
  fixture.close();
  vi.unstubAllEnvs();
});

const describeSite = () =>
  Object.fromEntries(
    readdirSync(site.longPath, { recursive: true, encoding: "utf8" })
      .map((name) => [name, lstatSync(join(site.longPath, name))] as const)
      .filter(([, item]) => !item.isDirectory())
      .map(([name, item]) => {
        const path = join(site.longPath, name);
        return [name, item.isSymbolicLink() ? readlinkSync(path) : readFileSync(path, "utf8")];
      }),
  );

test("backs a site up, and brings back what it was", async () => {
  const before = describeSite();
  await service.createBackup({ site, ...account, note: "Before the sale" });

  const [backup] = await service.listBackups({ site, ...account });
  expect(backup).toMatchObject({ siteName: "shop", note: "Before the sale", accountId: "AAA", provider: "dropbox" });
  fixture.write({
    [rows]: "new rows",
    [join(site.paths.webRoot, "index.php")]: "new",
    [join(site.paths.webRoot, "new.php")]: "new",
    [join(site.paths.webRoot, "wp-content", "cache", "page.html")]: "new",
    [join(site.longPath, "conf", "php.ini")]: "new",
  });
  rmSync(join(site.paths.webRoot, "wp-content", "uploads"), { recursive: true });
  await service.restoreBackup({ site, ...account, snapshotId: backup!.snapshotId });

  const ignoreFile = ".orvelbackupaddonignore.txt";
  expect(describeSite()).toEqual({
    ...before,
    // Neither is in the backup.
    "app/public/wp-content/cache/page.html": "new",
    "conf/php.ini": "new",
    [dumpPath]: "old rows",
    [ignoreFile]: readFileSync(join("extraResources", "backup-default-ignore-file"), "utf8"),
  });
  expect(readFileSync(rows, "utf8")).toBe("old rows");
  expect(toasts).toEqual(["Backup created for: shop", "Backup restored: shop"]);
});
