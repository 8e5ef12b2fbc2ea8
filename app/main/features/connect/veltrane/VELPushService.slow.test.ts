import { spawnSync } from "node:child_process";
import { chmodSync, existsSync, readdirSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { RsyncError } from "../../../platform/ssh/RsyncService.ts";
import { getTransferFile } from "./databaseCommands.ts";
import { InstallDatabase } from "./InstallDatabase.ts";
import { ConnectedSite } from "./testing/ConnectedSite.ts";
import { VELPushService } from "./VELPushService.ts";

class Pushes extends VELPushService {
  /** As the transfer of another site does. */
  occupy(installName: string, task: () => Promise<void>): Promise<void> {
    return this.useInstall(installName, task);
  }
}

let connected: ConnectedSite;
let pushes: Pushes;
/** What the environment has before each push. */
let old: { database: string; configuration: string };

/** As the database program of a site writes it, with a page builder's text. */
const dump = (prefix: string, posts: number) => String.raw`-- MariaDB dump
CREATE TABLE ${"`"}${prefix}options${"`"} (a TEXT);
INSERT INTO ${"`"}${prefix}options${"`"} VALUES ('siteurl','http://shop.local'),('menu','s:22:\"http://shop.local/rye/\";'),('builder','{\"a\":\"http:\\/\\/shop.local\\/rye\"}');
${"INSERT INTO wp_posts VALUES ('Rye');\n".repeat(posts)}-- Dump completed
`;
const readEnvironment = () => ({
  database: readFileSync(connected.databasePath, "utf8").trimEnd(),
  configuration: connected.readRemote("wp-config.php"),
});
const listPrivateFiles = () => readdirSync(join(connected.remotePath, "_velprivate")).toSorted();
const push = (more = {}) => pushes.push({ ...connected.connectArgs, isDezorOziz: true, includeSql: true, ...more });

beforeAll(async () => {
  connected = await ConnectedSite.start();
  const { fixture, outside } = connected;
  pushes = new Pushes(fixture.services);
  outside.hosting.misbehave("POST hosting/v1/installs/:id/backups", { status: 503 });
  // Its tables have another prefix than those of the site.
  connected.writeRemote("wp-config.php", connected.readRemote("wp-config.php").replace("'wp_'", "'old_'"));
  writeFileSync(connected.databasePath, dump("old_", 1000).replaceAll("shop.local", "harbourbakery.veltrane.example"));
  old = readEnvironment();
  await pushes.ensureSSHKey();
});
beforeEach(() => {
  connected.useDump(dump("wp_", 2500));
});
afterEach(async () => {
  await getGateway().freeDisk();
  await getGateway().slowDown(0);
  vi.restoreAllMocks();
  for (const list of [connected.banners, connected.labels]) list.length = 0;
  writeFileSync(connected.databasePath, old.database);
  connected.writeRemote("wp-config.php", old.configuration);
  for (const name of listPrivateFiles()) rmSync(join(connected.remotePath, "_velprivate", name));
});
afterAll(() => connected.close());

function expectNewDatabase(): void {
  const { database, configuration } = readEnvironment();
  expect(configuration).toContain("$table_prefix = 'wp_';");
  expect(database).toContain("('siteurl','http://harbourbakery.veltrane.example')");
  expect(database).toContain(String.raw`s:42:\"http://harbourbakery.veltrane.example/rye/\"`);
  expect(database).toContain(String.raw`http:\\/\\/harbourbakery.veltrane.example\\/rye`);
  expect(database).not.toMatch(/\w+\.local\b/);
}

test("the database of an environment is replaced, moves to its domain, and is kept in a file there", async () => {
  expect(await push()).toBe(true);
  expectNewDatabase();
  // Meanwhile, nobody could install another WordPress.
  expect(existsSync(`${connected.databasePath}.open`)).toBe(false);
  expect(connected.readRemote("_velprivate", "orvel-backup.sql").trimEnd()).toBe(old.database);
  expect(listPrivateFiles()).toEqual(["orvel-backup.sql", "orvel-push.pushed"]);
  expect(connected.fixture.news).toEqual(["shop pushing_v2", "shop running"]);
  expect(connected.labels).toEqual([
    "Connecting to Veltrane",
    "Creating a site backup on Veltrane",
    "Ensuring SSH key",
    "Uploading files to Veltrane",
    "Dumping and pushing database",
    "Updating remote table prefix to match Orvel",
    "Clearing CDN, object and page caches",
  ]);
  expect(connected.banners).toMatchObject([{ id: "site-pushed", message: "shop has been pushed to Veltrane." }]);
  // Nothing of the dump is left here either.
  expect(readdirSync(connected.site.longPath)).toEqual(["app"]);
  expect(connected.fixture.services.userData.get("unfinished-pushes")).toBeUndefined();
});

test.each([
  ["http://blog.local", "blog.local"],
  ["http://My_b.local/blog", "My_b.local"],
  ["http://[::1]:8080", "shop.local"],
  ["shop.local:8080", "shop.local"],
  // The new host begins like it.
  ["https://harbour", "shop.local"],
])("a WordPress that is stored under %s moves too, and the domains of others stay", async (address, host) => {
  const foreign = `('http://${host}ier.example/')`;
  connected.useDump(dump("wp_", 1).replaceAll("shop.local", host).replace("('Rye')", foreign));
  const { siteDatabase } = connected.fixture.services;
  vi.spyOn(siteDatabase, "runQuery").mockImplementation(async (_site, query) =>
    query.includes("siteurl") ? `${address}\n${address}` : Array(9).fill("1").join("\t"),
  );
  expect(await push()).toBe(true);
  expectNewDatabase();
  expect(readEnvironment().database).toContain(foreign);
});

/** Ends all that runs on the environment, like a gateway that doesn't wait for lost connections. Then a minute passes. */
async function endSession(): Promise<void> {
  const command = `${dirname(dirname(connected.remotePath))}/(sites|remote)/`;
  const findProcesses = () => spawnSync("pgrep", ["-f", command], { encoding: "utf8" }).stdout.split("\n").slice(0, -1);
  let pids: string[];
  // Some may just be starting others.
  while ((pids = findProcesses()).length > 0) spawnSync("kill", ["-KILL", ...pids]);
  letPass(1);
}

async function replacementBegins(): Promise<void> {
  const note = join(connected.remotePath, "_velprivate", "orvel-push.running");
  while (!statSync(note, { throwIfNoEntry: false })?.size) await delay(5);
}

/** For all that the environment keeps of pushes. */
function letPass(minutes: number): void {
  for (const name of listPrivateFiles()) {
    const path = join(connected.remotePath, "_velprivate", name);
    const time = new Date(statSync(path).mtimeMs - minutes * 60_000);
    utimesSync(path, time, time);
  }
}

const openDatabase = (id = "other") =>
  new InstallDatabase(pushes, connected.connectArgs.veltraneInstallName, connected.fixture.services.orvelLogger, id);
const getGateway = () => connected.outside.hosting.gateway;
const lost = "There is no connection to Veltrane.";

test.each<[string, () => unknown, string]>([
  ["nobody can make a backup", () => getGateway().cutConnection(1), lost],
  ["the line is lost in the upload", () => getGateway().cutConnection(2, 100), lost],
  ["the line is lost before the replacement", () => getGateway().cutConnection(3), lost],
  ["the backup fills the disk", () => getGateway().fillDisk(20_000), "The disk there may be full."],
  ["the disk has room for the dump only", () => getGateway().fillDisk(170_000), "File too large"],
  [
    "the disk is full in the middle",
    () => getGateway().interrupt("import", () => getGateway().fillDisk()),
    "can't use the new database",
  ],
  ["the session ends in the middle", () => getGateway().interrupt("import", endSession), lost],
])("the environment is what it was when %s", async (_case, prepare, reason) => {
  await prepare();
  expect(await push()).toBe(false);
  expect(readEnvironment()).toEqual(old);
  expect(connected.banners.at(-1)!.message).toContain(reason);
  expect(connected.banners.at(-1)!.message).toContain("The database there is as it was before.");
  expect(listPrivateFiles().join()).not.toContain("autoload");
});

test.each([
  [10, "rsync: [sender] write error: Broken pipe (32)", lost],
  [11, "", "The disk there may be full."],
  [255, "orvel+rsync+shop@shop.example: Permission denied (publickey).", "does not let this computer in"],
  [255, "Host key verification failed.", "is not the one that Orvel knows"],
  [255, "ssh: connect to host shop.example port 22: Connection refused", lost],
])("people read why rsync has ended with %d: %s", (code, complaint, reason) => {
  pushes.errorHandler(new RsyncError(code, complaint, ""), connected.site);
  expect(connected.banners.at(-1)!.message).toContain(reason);
});

test("a push that fails takes nothing that the environment got during the upload", async () => {
  const upload = pushes.uploadFilesToRemote.bind(pushes);
  // Somebody has pushed from another computer.
  const database = `${old.database.replaceAll("old_", "theirs_")}\nINSERT INTO theirs_orders VALUES ('Rye');`;
  const configuration = old.configuration.replace("old_", "theirs_");
  vi.spyOn(pushes, "uploadFilesToRemote").mockImplementation(async (request) => {
    const output = await upload(request);
    writeFileSync(connected.databasePath, database);
    connected.writeRemote("wp-config.php", configuration);
    return output;
  });
  connected.useDump("-- No WordPress");
  expect(await push()).toBe(false);
  expect(connected.banners.at(-1)!.message).toContain("is not installed");
  expect(readEnvironment()).toEqual({ database, configuration });
});

test("a database that can't come back at once does a little later", async () => {
  connected.useDump("-- No WordPress");
  await getGateway().slowDown(0.3);
  const pushed = push();
  await replacementBegins();
  // Not even the old database has room now.
  await getGateway().fillDisk(-1e9);
  await delay(2000);
  expect(readEnvironment().database).toBe("");
  await getGateway().freeDisk();
  expect(await pushed).toBe(false);
  expect(readEnvironment()).toEqual(old);
  expect(connected.banners.at(-1)!.message).toContain("The database there is as it was before.");
});

test("a database comes back although one of its views belongs to another account", async () => {
  const view = "/*!50013 DEFINER=`moved`@`%` SQL SECURITY DEFINER */\n/*!50001 VIEW `sales` AS SELECT 1 */";
  writeFileSync(connected.databasePath, `${old.database}\n${view}\n`);
  connected.useDump("-- No WordPress");
  expect(await push()).toBe(false);
  expect(connected.banners.at(-1)!.message).toContain("The database there is as it was before.");
  const ownView = view.replace("DEFINER=`moved`@`%`", "");
  expect(readEnvironment().database).toBe(`${old.database}\n${ownView}`);
});

test("pushes from two computers at once take neither the dump nor the backup of each other", async () => {
  await getGateway().slowDown(2);
  const upload = pushes.uploadFilesToRemote.bind(pushes);
  let other: Promise<unknown> | undefined;
  vi.spyOn(pushes, "uploadFilesToRemote").mockImplementation(async (request) => {
    const output = await upload(request);
    const text = "-- No WordPress\n";
    connected.writeRemote(getTransferFile("other"), text);
    const replacement = { dumpSizeBytes: text.length, prefix: undefined };
    const addresses = [{ old: "//shop.local", new: "//harbourbakery.veltrane.example" }];
    other = openDatabase()
      .replace({ ...replacement, addresses })
      .catch((error: unknown) => error);
    await replacementBegins();
    return output;
  });
  expect(await push()).toBe(true);
  expect(await other).toMatchObject({ outcome: "restored" });
  expectNewDatabase();
  expect(connected.readRemote("_velprivate", "orvel-backup.sql").trimEnd()).toBe(old.database);
});

test("of several who find what a dead session has left, one puts the database back", async () => {
  connected.writeRemote("_velprivate/orvel-backup.sql", old.database);
  connected.writeRemote("_velprivate/orvel-push.running", "old_ dead\n");
  letPass(10);
  await getGateway().slowDown(0.5);
  const outcomes = await Promise.all(Array.from({ length: 16 }, () => openDatabase("dead").learnOutcome()));
  expect(new Set(outcomes)).toEqual(new Set(["restored"]));
  expect(readEnvironment()).toEqual(old);
});

test("a push whose line was lost is found out after somebody else has pushed too", async () => {
  expect(await push()).toBe(true);
  const [, id] = connected.readRemote("_velprivate", "orvel-push.pushed").trim().split(" ");
  expect(await push()).toBe(true);
  expect(await openDatabase(id).learnOutcome()).toBe("pushed");
});

test("a replacement goes on when the line is lost, and its success is found out", async () => {
  await getGateway().cutConnection(3, 10);
  expect(await push()).toBe(true);
  expectNewDatabase();
});

test("questions whose lines were lost too don't take a replacement for one that nobody ends", async () => {
  await getGateway().slowDown(5);
  await getGateway().cutConnection(3, 10);
  const pushed = push();
  await replacementBegins();
  const [, id] = connected.readRemote("_velprivate", "orvel-push.running").trim().split(" ");
  const ask = async (_: unknown, index: number) => {
    await delay(index * 350);
    return await openDatabase(id).learnOutcome();
  };
  expect(await Promise.all(Array.from({ length: 9 }, ask))).toEqual(Array(9).fill("pushed"));
  expect(await pushed).toBe(true);
  expectNewDatabase();
});

test.each([
  ["comes back", 10, "restored"],
  ["stays away when people may have helped themselves", 70, "broken"],
])("a database that nobody has put back %s after %i minutes", async (_case, minutes, outcome) => {
  const write = (name: string, text: string) => connected.writeRemote(`_velprivate/${name}`, text);
  write("orvel-backup.sql", old.database);
  write("orvel-push.running", "old_ other\n");
  letPass(minutes);
  writeFileSync(connected.databasePath, "Something else");
  expect(await openDatabase().learnOutcome()).toBe(outcome);
  expect(readEnvironment().database).toBe(outcome === "restored" ? old.database : "Something else");
  expect(
    connected.readRemote("_velprivate", outcome === "restored" ? "orvel-backup.sql" : "orvel-backup-old.sql"),
  ).toBe(old.database);
});

test("a database that can't be put back holds up others for an hour, however often somebody tries", async () => {
  connected.writeRemote("_velprivate/orvel-backup.sql", old.database);
  connected.writeRemote("_velprivate/orvel-push.running", "old_ other\n");
  letPass(50);
  await getGateway().fillDisk();
  expect(await openDatabase().learnOutcome()).toBe("broken");
  await getGateway().freeDisk();
  letPass(11);
  expect(await openDatabase().learnOutcome()).toBe("broken");
  expect(listPrivateFiles()).toEqual(["orvel-backup-old.sql", "orvel-push.broken"]);
});

test("a database stays as it is when people have taken away its backup", async () => {
  connected.writeRemote("_velprivate/orvel-push.running", "old_ other\n");
  letPass(10);
  expect(await openDatabase().learnOutcome()).toBe("broken");
  expect(readEnvironment()).toEqual(old);
  expect(await push()).toBe(true);
});

test("a push that nobody has heard of is found out after another one that never came to the database", async () => {
  const learnOutcome = vi.spyOn(InstallDatabase.prototype, "learnOutcome").mockResolvedValue("unknown");
  await getGateway().cutConnection(3, 10);
  expect(await push()).toBe(false);
  // The backup is made there, but its answer gets lost.
  await getGateway().cutConnection(1, 0);
  expect(await push()).toBe(false);
  learnOutcome.mockRestore();
  const tell = vi.spyOn(connected.fixture.services.errorHandler, "tell").mockReturnValue(undefined);
  await pushes.recover();
  const text = 'The push of "shop" to harbourbakery was cut short. All that you have pushed is there.';
  expect(tell.mock.calls).toMatchObject([[{ text }]]);
  expectNewDatabase();
});

test("nobody forgets a database whose state is unknown, whatever is pushed next", async () => {
  const { outside, banners } = connected;
  const learnOutcome = vi.spyOn(InstallDatabase.prototype, "learnOutcome").mockResolvedValue("unknown");
  const unknown = expect.stringContaining("Nobody could tell yet") as string;
  await getGateway().cutConnection(3, 10);
  expect(await push()).toBe(false);
  expect(banners.at(-1)).toMatchObject({ message: unknown });
  const other = outside.hosting.content.installs.find(({ name }) => name !== "harbourbakery")!;
  expect(await push({ veltraneInstallName: other.name, veltranePrimaryDomain: other.primary_domain })).toBe(true);
  await getGateway().cutConnection(1);
  expect(await push()).toBe(false);
  expect(banners.at(-1)).toMatchObject({ message: unknown });

  const tell = vi.spyOn(connected.fixture.services.errorHandler, "tell").mockReturnValue(undefined);
  // The environment may never be there again, so not every start may tell people.
  for (const _start of [1, 2]) await pushes.recover();
  expect(tell.mock.calls).toMatchObject([[{ text: unknown }]]);
  learnOutcome.mockRestore();
  await pushes.recover();
  const text = 'The push of "shop" to harbourbakery was cut short. All that you have pushed is there.';
  expect(tell.mock.calls.slice(1)).toMatchObject([[{ text }]]);
});

test.each([
  ["without an environment", { environment: undefined }, "environment is undefined."],
  ["to a site that is gone", { veltraneInstallId: undefined, veltraneSiteId: "gone" }, "has no such site."],
  [
    "to an environment that is missing",
    { veltraneInstallId: undefined, veltraneSiteId: "site-ryeclub", environment: "staging" },
    "Rye Club has no staging environment on Veltrane.",
  ],
  ["to a name with a command", { veltraneInstallName: "a;id" }, `"a;id" can't be the name`],
  [
    "to an address with a command",
    { veltranePrimaryDomain: "a.example$(id)" },
    `"a.example$(id)" can't be the address`,
  ],
])("a push %s ends before anything happens there", async (_case, more, reason) => {
  const { outside, banners } = connected;
  const commandCount = (await getGateway().listCommands()).length;
  outside.hosting.requests.length = 0;
  const countOrders = () => outside.hosting.requests.filter(({ method }) => method !== "GET").length;
  expect(await push(more)).toBe(false);
  expect(banners.at(-1)).toMatchObject({ id: "pushing-error", message: expect.stringContaining(reason) as string });
  expect([(await getGateway().listCommands()).length, countOrders()]).toEqual([commandCount, 0]);
});

test("a push finds the environment by its kind, and then the site remembers it", async () => {
  const { fixture, outside, site } = connected;
  const target = outside.hosting.content.installs.find(({ environment }) => environment === "staging")!;
  const trackEvent = vi.spyOn(fixture.services.analyticsV2, "trackEventWithStatus");
  const connection = { hostId: "vel", userId: "jo", accountId: "bakery", remoteSiteId: "site-harbourbakery" } as const;
  const { localSiteId, includeSql } = connected.connectArgs;
  fixture.write({ [join(site.paths.webRoot, "menu.txt")]: "Rye" });
  const request = { localSiteId, includeSql, connection, veltraneSiteId: connection.remoteSiteId };
  expect(await pushes.push({ ...request, environment: "staging" })).toBe(true);
  expect(readdirSync(getGateway().getPublicPath(target.name))).toContain("menu.txt");
  expect(fixture.services.siteData.getSite(site.id)!.hostConnections).toEqual([connection]);
  expect(fixture.services.connectHistory.getEvents(site.id)).toMatchObject([
    { direction: "push", environment: "staging", remoteInstallName: "Harbour Bakery" },
  ]);
  expect(trackEvent.mock.calls).toEqual([
    [
      "v2_connect_push",
      {
        host: "VEL",
        changedFiles: "unknown",
        includeDatabase: false,
        isDezorOzizViewer: false,
        remoteEnvironment: "staging",
        requiresProvisioning: false,
        capiId: "bakery",
        portalUserUuid: "jo",
        siteUuid: "site-harbourbakery",
        environmentUuid: target.id,
        environmentName: target.name,
      },
    ],
  ]);
});

test("people can cancel a push while the platform makes a backup, and nothing happens there", async () => {
  const { fixture, banners, labels } = connected;
  const commandCount = (await getGateway().listCommands()).length;
  const backup = Promise.withResolvers<void>();
  const createBackup = vi.spyOn(fixture.services.capi, "createBackup").mockReturnValue(backup.promise);
  const beginPush = async () => {
    labels.length = 0;
    const pushed = push();
    await expect.poll(() => labels).toContain("Creating a site backup on Veltrane");
    return { pushed };
  };
  const cancelled = await beginPush();
  fixture.services.sendIPCEvent("ConnectV2.push.shop.cancel");
  expect(await cancelled.pushed).toBe(false);
  expect(banners).toEqual([]);

  // The platform goes on with the backup, which would otherwise have half of the next push in it.
  const { pushed } = await beginPush();
  await delay(50);
  expect((await getGateway().listCommands()).length).toBe(commandCount);
  backup.resolve();
  expect(await pushed).toBe(true);
  expect(createBackup).toHaveBeenCalledTimes(1);
  VELPushService._backupInstallTimestamps.clear();
});

test("while a push waits for that of another site, its own site stays free", async () => {
  const { connectArgs, fixture, labels } = connected;
  const other = Promise.withResolvers<void>();
  const busy = pushes.occupy(connectArgs.veltraneInstallName, () => other.promise);
  const pushed = push();
  await expect.poll(() => labels).toContain("Ensuring SSH key");
  await delay(50);
  await fixture.waitForTurn("shop");
  fixture.services.sendIPCEvent("ConnectV2.push.shop.cancel");
  expect(await pushed).toBe(false);
  await fixture.waitForTurn("shop");
  other.resolve();
  await busy;
});

test("an old rsync gets no chosen files to transfer, and people read what to do", async () => {
  const folder = join(connected.fixture.folder, "old");
  connected.fixture.write({ [join(folder, "rsync")]: "#!/bin/sh\necho rsync  version 3.1.2  protocol version 31\n" });
  chmodSync(join(folder, "rsync"), 0o755);
  const trackEvent = vi.spyOn(connected.fixture.services.analyticsV2, "trackEventWithStatus");
  vi.stubEnv("PATH", `${folder}:${process.env.PATH}`);
  expect(await push()).toBe(false);
  vi.unstubAllEnvs();
  expect(connected.banners).toMatchObject([{ id: "rsync-version-error" }]);
  expect(trackEvent).not.toHaveBeenCalled();
});

test("what a failed change has left of a site is not pushed", async () => {
  const { userData } = connected.fixture.services;
  userData.set("unfinished-changes", { shop: { isDone: false } });
  expect(await push()).toBe(false);
  userData.remove("unfinished-changes");
  expect(connected.banners.at(-1)!.message).toContain("still has to get back what it had");
  expect(readEnvironment()).toEqual(old);
});

test("a site without files doesn't empty the environment", async () => {
  const { webRoot } = connected.site.paths;
  for (const name of readdirSync(webRoot)) rmSync(join(webRoot, name));
  expect(await push({ isDezorOziz: false, includeSql: false })).toBe(false);
  expect(connected.banners.at(-1)!.message).toContain("has no files to push");
  expect(readEnvironment()).toEqual(old);
});

test.each([
  ["production", 120],
  ["staging", 480],
])("a backup of a %s environment counts for %i minutes if it was made", async (environment, minutes) => {
  const { capi } = connected.fixture.services;
  const createBackup = vi
    .spyOn(capi, "createBackup")
    .mockRejectedValueOnce(new Error("Out of tape"))
    .mockResolvedValue();
  const startMs = Date.now();
  const now = vi.spyOn(Date, "now");
  for (const [afterMinutes, count] of [
    [0, 1],
    [1, 2],
    [1 + minutes, 2],
    [1.01 + minutes, 3],
  ] as const) {
    now.mockReturnValue(startMs + afterMinutes * 60_000);
    await pushes._maybeCreateBackup({ environment, veltraneInstallId: environment, siteId: "shop" });
    expect(createBackup).toHaveBeenCalledTimes(count);
  }
});

test.each([
  [["object"], "object cache"],
  [["page", "cdn"], "page and CDN caches"],
  [["page", "object", "cdn"], "page, object and CDN caches"],
])("people learn which caches they have to empty: %j", async (failing, names) => {
  vi.spyOn(connected.fixture.services.capi, "purgeCache").mockImplementation(async (_id, type) => {
    if (!failing.includes(type!)) return;
    await delay(20 * failing.indexOf(type!));
    throw new Error("503");
  });
  await pushes._purgeCaches("shop", "7");
  expect(connected.banners).toMatchObject([{ title: `We ran into an issue when purging the ${names}.` }]);
});
