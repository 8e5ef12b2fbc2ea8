import { spawn } from "node:child_process";
import { once } from "node:events";
import {
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  symlinkSync,
} from "node:fs";
import { join, resolve } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { IGNORE_FILE_NAME } from "../../../shared/constants/backup.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { BackupMetadata } from "../../../shared/types/BackupMetadata.ts";
import { processContext } from "../../../shared/processContext.ts";
import { fakeSecrets } from "../../platform/app/testing/createRecordFolder.ts";
import { UserData } from "../../platform/app/UserData.ts";
import { SiteFixture } from "../../sites/siteProvisioner/testing/SiteFixture.ts";
import { BackupService } from "./BackupService.ts";
import { dumpPath } from "./backupContent.ts";
import { RcloneClient } from "./programs/RcloneClient.ts";

// restic takes a second for each password that it tries.

const account = { provider: "dropbox" as const, accountId: "dbid:AAA" };

let fixture: SiteFixture;
let service: BackupService;
let site: Site;
/** Stands for the user's storage. */
let storage: string;
let rows: string;
let toasts: string[];
/** To the password prompts, in order. */
let answers: { submitted: boolean; password?: string }[];
/** Replace them to see what a failure does. */
let importSQLFile: (site: Site, path: string) => Promise<void>;
let getValidAccessToken: () => Promise<string>;
let dump: (site: Site, path: string) => Promise<void>;

beforeEach(() => {
  fixture = new SiteFixture();
  processContext.shellPaths!.resourcesPath = resolve("extraResources");
  storage = join(fixture.folder, "storage");
  mkdirSync(storage);
  vi.stubEnv("RCLONE_CONFIG_DROPBOX_TYPE", "alias");
  vi.stubEnv("RCLONE_CONFIG_DROPBOX_REMOTE", storage);
  UserData.secrets = fakeSecrets;
  toasts = [];
  answers = [];
  fixture.messages.on("showToast", (_event, { message }: { message: string }) => toasts.push(message));
  fixture.messages.on("backup:requestPassword", (_event, _request, replyChannel: string) => {
    queueMicrotask(() => fixture.messages.emitJson(replyChannel, JSON.stringify([answers.shift()])));
  });
  importSQLFile = async (_site, path) => fixture.write({ [rows]: readFileSync(path, "utf8") });
  getValidAccessToken = async () => "token";
  dump = async (_site, path) => fixture.write({ [path]: readFileSync(rows, "utf8") });
  const dropbox = {
    getAccount: () => ({ id: account.accountId, email: "ann@shop.example" }),
    getAccounts: () => [{ id: account.accountId, email: "ann@shop.example" }],
    getClientId: () => "client",
    getValidAccessToken: () => getValidAccessToken(),
  };
  const googleDrive = { ...dropbox, getAccounts: () => [] };
  const siteDatabase = {
    waitForDB: async () => true,
    dump: (...args: Parameters<typeof dump>) => dump(...args),
  };
  const { orvelLogger } = fixture.services;
  const services = Object.create(fixture.services, {
    dropbox: { value: dropbox },
    googleDrive: { value: googleDrive },
    rcloneClient: { value: new RcloneClient({ orvelLogger, dropbox, googleDrive }) },
    siteDatabase: { value: siteDatabase },
    runSiteSQLCmd: { value: async () => "" },
    importSQLFile: { value: (...args: Parameters<typeof importSQLFile>) => importSQLFile(...args) },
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

/** In the site's turn: after a restore, the old content still goes when people have their answer. */
const describeSite = () =>
  fixture.services.siteQueue.run(site.id, async () =>
    Object.fromEntries(
      readdirSync(site.longPath, { recursive: true, encoding: "utf8" })
        .map((name) => [name, lstatSync(join(site.longPath, name))] as const)
        .filter(([, item]) => !item.isDirectory())
        .map(([name, item]) => {
          const path = join(site.longPath, name);
          return [name, item.isSymbolicLink() ? readlinkSync(path) : readFileSync(path, "utf8")];
        }),
    ),
  );

async function backUp(note = ""): Promise<BackupMetadata> {
  await service.createBackup({ site, ...account, note });
  const [backup] = await service.listBackups({ site, ...account });
  return backup!;
}

test("backs a site up, and brings back what it was", async () => {
  const before = await describeSite();
  const backup = await backUp("Before the sale");
  expect(backup).toMatchObject({ siteName: "shop", note: "Before the sale", accountId: "AAA", provider: "dropbox" });
  fixture.write({
    [rows]: "new rows",
    [join(site.paths.webRoot, "index.php")]: "new",
    [join(site.paths.webRoot, "new.php")]: "new",
    [join(site.paths.webRoot, "wp-content", "cache", "page.html")]: "new",
    [join(site.longPath, "conf", "php.ini")]: "new",
  });
  rmSync(join(site.paths.webRoot, "wp-content", "uploads"), { recursive: true });
  await service.restoreBackup({ site, ...account, snapshotId: backup.snapshotId });

  const ignoreFile = ".orvelbackupaddonignore.txt";
  expect(await describeSite()).toEqual({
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

test.each([
  ["*.sql\n*.json", ["app/public/index.php"]],
  ["app/sql", ["app/public/index.php"]],
  ["app", []],
])("a backup has its database also for somebody who leaves out %j", async (patterns, others) => {
  fixture.write({
    [join(site.longPath, IGNORE_FILE_NAME)]: `${patterns}\nwp-content`,
    [join(site.paths.sql, "export.sql")]: "",
  });
  const backup = await backUp();
  fixture.write({ [rows]: "later rows" });
  await backUp();

  const targetDir = join(fixture.folder, "restored");
  mkdirSync(targetDir);
  await service.restoreSnapshotFromRepo({ ...backup, targetDir });
  const files = readdirSync(targetDir, { recursive: true, encoding: "utf8" }).filter((name) => /\.\w+$/.test(name));
  expect(files.toSorted()).toEqual([IGNORE_FILE_NAME, ...others, dumpPath, "orvel-site.json"]);
  await service.restoreBackup({ site, ...account, snapshotId: backup.snapshotId });
  expect(readFileSync(rows, "utf8")).toBe("old rows");
});

test("a backup without a database leaves that of the site alone", async () => {
  const dumpRows = dump;
  dump = async () => {};
  const { snapshotId } = await backUp();
  dump = dumpRows;
  await backUp();
  fixture.write({ [join(site.longPath, IGNORE_FILE_NAME)]: "*.sql", [rows]: "new rows" });

  await service.restoreBackup({ site, ...account, snapshotId });

  expect(readFileSync(rows, "utf8")).toBe("new rows");
});

test("a backup without any files takes none from the site", async () => {
  const ignoreFile = join(site.longPath, IGNORE_FILE_NAME);
  fixture.write({ [ignoreFile]: "*" });
  const { snapshotId } = await backUp();
  fixture.write({ [ignoreFile]: "wp-content/cache", [rows]: "new rows" });
  const before = await describeSite();
  await service.restoreBackup({ site, ...account, snapshotId });
  expect([await describeSite(), readFileSync(rows, "utf8")]).toEqual([before, "old rows"]);

  const elsewhere = join(fixture.folder, "work");
  renameSync(site.paths.app, elsewhere);
  symlinkSync(elsewhere, site.paths.app);
  fixture.write({ [rows]: "new rows" });
  await service.restoreBackup({ site, ...account, snapshotId });
  expect([readlinkSync(site.paths.app), readFileSync(rows, "utf8")]).toEqual([elsewhere, "old rows"]);
});

test("a backup that has only a link to a site's content is not taken for that content", async () => {
  const elsewhere = join(fixture.folder, "work");
  renameSync(site.paths.app, elsewhere);
  symlinkSync(elsewhere, site.paths.app);
  const { snapshotId } = await backUp();
  fixture.write({ [rows]: "new rows" });
  const restoring = service.restoreBackup({ site, ...account, snapshotId });
  await expect(restoring).rejects.toThrow(`neither files nor a database: the site had them elsewhere, in ${elsewhere}`);
  expect(readFileSync(rows, "utf8")).toBe("new rows");
});

test("a site whose content lies elsewhere in its own folder comes back, whatever the link to it says", async () => {
  const elsewhere = join(site.longPath, "work");
  renameSync(site.paths.app, elsewhere);
  symlinkSync(elsewhere, site.paths.app);
  const { snapshotId } = await backUp();
  const page = join(elsewhere, "public", "index.php");
  fixture.write({ [rows]: "new rows", [page]: "new" });
  // What the site has now must not be taken for what the backup has.
  rmSync(join(site.longPath, dumpPath));
  await service.restoreBackup({ site, ...account, snapshotId });
  expect([rows, page].map((path) => readFileSync(path, "utf8"))).toEqual(["old rows", "old"]);
});

test("two first backups at once are both the site's", async () => {
  await Promise.all(["one", "two"].map((note) => service.createBackup({ site, ...account, note })));
  expect(await service.listBackups({ site, ...account })).toHaveLength(2);
});

test("a backup is of the site as it is when its turn comes", async () => {
  const backingUp = backUp();
  await fixture.services.siteQueue.run(site.id, async () => {
    await vi.waitUntil(repositoryId, 20_000);
    fixture.services.siteData.updateSite(site.id, { domain: "bakery.local" });
  });
  expect(await backingUp).toMatchObject({ siteDomain: "bakery.local" });
});

test("a site that waits for what an earlier change took away isn't backed up", async () => {
  fixture.services.userData.set("unfinished-changes", { shop: { isDone: false } });
  await expect(service.createBackup({ site, ...account })).rejects.toThrow("still has to get back what it had");
});

test("a backup has not failed when a list has uploaded its record first", async () => {
  const outbox = join(processContext.shellPaths!.userDataPath, "backups", "metadata", "outbox");
  let listing: Promise<unknown> | undefined;
  getValidAccessToken = async () => {
    if (existsSync(outbox) && !listing) await (listing = service.listBackups({ site, ...account }));
    return "token";
  };
  await backUp();
  expect(listing).toBeDefined();
  expect(toasts).toEqual(["Backup created for: shop"]);
});

test.each([
  [
    "the storage has lost the backup",
    "",
    // restic may have kept what else it needs.
    () => rmSync(join(storage, repositoryId(), "index"), { recursive: true }),
  ],
  ["the database refuses the dump", "", () => (importSQLFile = () => Promise.reject(new Error("Out of memory")))],
  [
    "the user gives no password",
    "cancelled",
    () => {
      forgetPassword();
      answers = [{ submitted: true, password: "wrong" }, { submitted: false }];
    },
  ],
])("a site stays what it is when %s", async (_, outcome, breakSomething) => {
  const { snapshotId } = await backUp();
  await service.rekeyResticRepos({ site, ...account, password: "own" });
  fixture.write({ [join(site.paths.webRoot, "index.php")]: "new", [rows]: "new" });
  const before = await describeSite();
  breakSomething();

  await expect(service.restoreBackup({ site, ...account, snapshotId })).rejects.toThrow(outcome);

  expect([await describeSite(), readFileSync(rows, "utf8")]).toEqual([before, "new"]);
  // Who gives no password knows why nothing has happened.
  expect(toasts.slice(1).join()).toMatch(outcome ? /^$/ : /^Restore failed for shop: /);
  expect(listSecrets()).toEqual([]);
});

test("another computer opens backups with a password of the user's own, and takes up what a killed one has left", async () => {
  const { snapshotId, resticRepoId } = await backUp();
  await service.rekeyResticRepos({ site, ...account, password: "own" });
  expect(service.hasCustomPassword({ ...account, resticRepoId })).toBe(true);
  await killBackup("own");
  forgetPassword();
  answers = [
    { submitted: true, password: "wrong" },
    { submitted: true, password: "own" },
  ];

  await service.deleteBackup({ site, ...account, snapshotId });

  expect(answers).toEqual([]);
  expect(service.hasCustomPassword({ ...account, resticRepoId })).toBe(true);
  expect(await service.listBackups({ site, ...account })).toEqual([]);
});

test("a password changes only when all backups in this account can get it", async () => {
  const { resticRepoId } = await backUp();
  const rekey = (password?: string) => service.rekeyResticRepos({ site, ...account, ...(password && { password }) });
  const hasOwnPassword = () => service.hasCustomPassword({ ...account, resticRepoId });
  // It is at the other provider.
  fixture.services.siteData.updateSite(site.id, { orvelBackupRepoID: "older" });
  await rekey("own");
  expect(hasOwnPassword()).toBe(true);
  await rekey();
  expect(hasOwnPassword()).toBe(false);
  // Nothing could open the backups any more.
  await expect(rekey("  ")).rejects.toThrow("blanks");

  vi.stubEnv("RCLONE_CONFIG_DROPBOX_TYPE", "unknown");
  await expect(rekey("own")).rejects.toThrow("unknown");
  vi.stubEnv("RCLONE_CONFIG_DROPBOX_TYPE", "alias");
  expect(hasOwnPassword()).toBe(false);
  rmSync(join(storage, resticRepoId), { recursive: true });
  await expect(rekey("own")).rejects.toThrow("No backup repository found");
});

test("a backup whose record can't be uploaded shows up later, and records with odd ids never", async () => {
  fixture.write({ [join(storage, "metadata")]: "in the way" });
  await expect(service.createBackup({ site, ...account })).rejects.toThrow("metadata");
  expect(toasts).toEqual([expect.stringContaining("Backup failed for shop: ")]);
  expect(listSecrets()).toEqual([]);

  rmSync(join(storage, "metadata"));
  const [backup] = await service.listBackups({ site, ...account });
  expect(backup).toMatchObject({ siteId: "shop" });

  const odd = { ...backup, snapshotId: "../../../thesis" };
  fixture.write({
    [join(storage, "metadata", "x", "snapshot-1.json")]: JSON.stringify(odd),
    [join(storage, "metadata", "x", "snapshot-2.json")]: JSON.stringify({ ...backup, resticRepoId: "--repo=x" }),
    [join(storage, "metadata", "x", "snapshot-3.json")]: "{",
  });
  expect(await service.getSnapshots()).toEqual([backup]);

  const { siteName: _, ...nameless } = backup!;
  fixture.write({ [join(storage, "metadata", "x", "snapshot-4.json")]: JSON.stringify({ ...nameless, note: null }) });
  rmSync(join(storage, "metadata", backup!.resticRepoId), { recursive: true });
  // Pages search in these texts, and files are named after them.
  expect(await service.getSnapshots()).toEqual([{ ...backup, siteName: "", note: "" }]);
  await expect(service.editSnapshotDescription({ backup: backup!, newDescription: "Spring" })).rejects.toThrow(
    "Metadata file not found",
  );
  await expect(service.deleteSnapshot(odd as BackupMetadata)).rejects.toThrow("can't be the id of a backup");
});

test("a record that several lists upload at once stays in the storage", async () => {
  const inTheWay = join(storage, "metadata");
  fixture.write({ [inTheWay]: "" });
  await expect(service.createBackup({ site, ...account })).rejects.toThrow("metadata");
  rmSync(inTheWay);

  const list = () => service.listBackups({ site, ...account });
  // A slow line: the first upload ends while the others go on.
  vi.stubEnv("RCLONE_BWLIMIT", "4k");
  await Promise.all([list(), delay(100).then(list), delay(200).then(list)]);
  expect(await list()).toHaveLength(1);
});

test("a storage that can't be reached is not taken for an empty one", async () => {
  expect(await service.getSnapshots()).toEqual([]);
  await backUp();
  vi.stubEnv("RCLONE_CONFIG_DROPBOX_TYPE", "away");
  await expect(service.listBackups({ site, ...account })).rejects.toThrow("away");
  await expect(service.getSnapshots()).rejects.toThrow("away");

  // restic itself only misses the repository then.
  vi.stubEnv("RCLONE_CONFIG_DROPBOX_TYPE", "webdav");
  vi.stubEnv("RCLONE_CONFIG_DROPBOX_URL", "http://127.0.0.1:1");
  vi.stubEnv("RCLONE_LOW_LEVEL_RETRIES", "1");
  await expect(backUp()).rejects.toThrow("The storage can't be reached");
});

test("who backs up to another account reads why that takes no backups", async () => {
  fixture.services.siteData.updateSite(site.id, { remoteBackups: { resticRepoId: "elsewhere" } });
  fixture.write({ [join(storage, "elsewhere", "keys")]: "in the way" });
  await expect(service.createBackup({ site, ...account })).rejects.toThrow("keys: not a directory");
});

test("a restore that nobody wants any more ends at once", async () => {
  const backup = await backUp();
  const targetDir = join(fixture.folder, "restored");
  mkdirSync(targetDir);
  // It would take many minutes.
  vi.stubEnv("RCLONE_BWLIMIT", "10B");
  const signal = AbortSignal.timeout(1000);
  await expect(service.restoreSnapshotFromRepo({ ...backup, targetDir, signal })).rejects.toThrow(
    "Failed to restore backup",
  );
});

test("a backup that outlives its access to the storage goes on with a new one", async () => {
  await backUp();
  const place = join(storage, repositoryId());
  let count = 0;
  getValidAccessToken = async () => {
    // The third is asked for right before the backup begins.
    count++;
    if (count === 3) renameSync(place, `${place}-away`);
    if (count === 4) renameSync(`${place}-away`, place);
    return count < 4 ? "token" : "new token";
  };
  await backUp();
  expect(await service.listBackups({ site, ...account })).toHaveLength(2);
});

const repositoryId = () => fixture.services.siteData.getSite("shop")!.remoteBackups?.resticRepoId ?? "";

const forgetPassword = () => fixture.services.userData.remove("backup-restic-passwords");

/** The folders of operations, and the site's record with its passwords. */
const listSecrets = () => [
  ...readdirSync(join(processContext.shellPaths!.userDataPath, "backups", "operations")),
  ...readdirSync(site.longPath).filter((name) => name.endsWith(".json")),
];

/** restic then leaves its lock behind. */
async function killBackup(password: string): Promise<void> {
  const passwordFile = join(fixture.folder, "password");
  fixture.write({ [passwordFile]: password });
  const repository = join(storage, repositoryId());
  const args = ["backup", "--stdin", "--no-cache", "--repo", repository, "--password-file", passwordFile];
  const restic = spawn("restic", args, { stdio: ["pipe", "ignore", "inherit"] });
  await vi.waitUntil(() => readdirSync(join(repository, "locks")).length > 0, 20_000);
  restic.kill("SIGKILL");
  await once(restic, "close");
}
