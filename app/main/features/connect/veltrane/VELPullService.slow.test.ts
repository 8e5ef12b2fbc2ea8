import { existsSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import type { ImportSiteSettings } from "../../../../shared/types/ImportSiteSettings.ts";
import type { HostConnection } from "../../../../shared/types/SiteJSON.ts";
import { ConnectedSite } from "./testing/ConnectedSite.ts";
import { VELPullService } from "./VELPullService.ts";

let connected: ConnectedSite;
let pulls: VELPullService;

beforeAll(async () => {
  connected = await ConnectedSite.start();
  pulls = new VELPullService(connected.fixture.services);
});
afterEach(() => {
  vi.restoreAllMocks();
  for (const list of [connected.banners, connected.labels, connected.fixture.news]) list.length = 0;
});
afterAll(() => connected.close());

test("a site that is stopped runs before its files arrive", async () => {
  const { connectArgs, fixture, banners, labels, site } = connected;
  fixture.running.clear();
  const remoteSiteName = "Harbour Bakery";
  expect(await pulls.pull({ ...connectArgs, remoteSiteName })).toBe(true);
  expect(fixture.news.filter((news, index, all) => news !== all[index - 1])).toEqual(["shop pulling", "shop running"]);
  expect(fixture.running).toContain("shop");
  expect(labels).toEqual(
    expect.arrayContaining(["Establishing a remote connection", "Downloading and extracting files"]),
  );
  const message = "harbourbakery has been successfully pulled from Veltrane.";
  expect(banners).toEqual([{ siteID: "shop", id: "site-pulled", title: "Pull complete!", message }]);
  expect(existsSync(join(site.paths.webRoot, "wp-content/uploads/hours.txt"))).toBe(true);
  const { environment } = connectArgs;
  expect(fixture.services.connectHistory.getEvents("shop")).toMatchObject([
    { direction: "pull", environment, remoteInstallName: remoteSiteName },
  ]);
});

test.each([
  ["works", undefined],
  ["fails", "The disk is full."],
])("what people save while a pull goes on is in the trash when it %s", async (_, failure) => {
  const { connectArgs, fixture, site } = connected;
  const connection: HostConnection = { hostId: "vel", remoteSiteId: "3" };
  fixture.services.siteData.updateSite(site.id, { hostConnections: null });
  const { webRoot } = site.paths;
  connected.writeRemote("menu.txt", "Rye and spelt");
  fixture.write({ [join(webRoot, "menu.txt")]: "Rye", [join(webRoot, "old.txt")]: "old" });
  const transferFiles = pulls.processRsyncPushOrPull.bind(pulls);
  vi.spyOn(pulls, "processRsyncPushOrPull").mockImplementationOnce(async (transfer) => {
    for (const name of ["menu.txt", "theme/draft.php"]) {
      rmSync(join(webRoot, name), { force: true });
      fixture.write({ [join(webRoot, name)]: `my ${name}` });
    }
    await transferFiles(transfer);
    if (failure) throw new Error(failure);
  });
  let trashed: string[] = [];
  fixture.trashItem = (path) => {
    const items = readdirSync(path, { recursive: true, withFileTypes: true });
    const files = items.filter((item) => item.isFile()).map((item) => join(item.parentPath, item.name));
    trashed = files.map((file) => readFileSync(file, "utf8")).filter((text) => text.startsWith("my"));
    rmSync(path, { recursive: true });
  };
  expect(await pulls.pull({ ...connectArgs, connection })).toBe(!failure);
  expect(fixture.services.siteData.getSite(site.id)!.hostConnections).toEqual(failure ? null : [connection]);
  await fixture.waitForTurn(site.id);
  expect(trashed.toSorted()).toEqual(["my menu.txt", "my theme/draft.php"]);
  expect(readFileSync(join(webRoot, "menu.txt"), "utf8")).toBe(failure ? "Rye" : "Rye and spelt");
  expect(readdirSync(join(webRoot, ".."))).toEqual(["public"]);
});

const pullDatabase = () => pulls.pull({ ...connected.connectArgs, isDezorOziz: true, includeSql: true });

test("the database comes with the prefix of its tables, and nothing of it is left on the way", async () => {
  const { banners, connectArgs, databasePath, fixture, outside, remotePath, site } = connected;
  const install = outside.hosting.content.installs.find(({ name }) => name === connectArgs.veltraneInstallName)!;
  install.is_multisite = true;
  let imported: { settings: ImportSiteSettings; dump: string } | undefined;
  vi.spyOn(fixture.services.importSite, "connectVel").mockImplementation((settings) => ({
    run: async () => {
      imported = { settings, dump: readFileSync(settings.importData.sql![0]!, "utf8") };
      return site;
    },
  }));
  expect(await pullDatabase()).toBe(true);
  install.is_multisite = false;
  expect(banners).toMatchObject([{ message: expect.stringContaining("only its main site has been pulled") as string }]);
  expect(imported!.dump).toBe(readFileSync(databasePath, "utf8"));
  const { importData } = imported!.settings;
  expect(importData).toMatchObject({
    type: "orvel-vel",
    metadata: { table_prefix: "wp_" },
    oldSite: { domain: connectArgs.veltranePrimaryDomain },
  });
  expect(existsSync(importData.sql![0]!)).toBe(false);
  expect(readdirSync(join(remotePath, "_velprivate")).join()).not.toContain("autoload");
});

test("a pull waits for a push that is still replacing the database, and takes nothing that it has left broken", async () => {
  const { databasePath, fixture, remotePath, site } = connected;
  const database = readFileSync(databasePath, "utf8");
  const dumps: string[] = [];
  vi.spyOn(fixture.services.importSite, "connectVel").mockImplementation(({ importData }) => ({
    run: async () => {
      dumps.push(readFileSync(importData.sql![0]!, "utf8"));
      return site;
    },
  }));
  const note = join(remotePath, "_velprivate/orvel-push.running");
  writeFileSync(note, "wp_\n");
  writeFileSync(databasePath, "Half of it");
  const pulled = pullDatabase();
  await delay(2000);
  writeFileSync(databasePath, database);
  rmSync(note);
  expect(await pulled).toBe(true);
  expect(dumps).toEqual([database]);

  writeFileSync(note, "wp_\n");
  const letTimePass = () => utimesSync(note, 0, Date.now() / 1000 - 600);
  letTimePass();
  writeFileSync(join(remotePath, "_velprivate/orvel-backup.sql"), database);
  await connected.outside.hosting.gateway.fillDisk();
  expect(await pullDatabase()).toBe(false);
  await connected.outside.hosting.gateway.freeDisk();
  expect(connected.banners.at(-1)!.message).toContain("An earlier push has left no working database there.");
  letTimePass();
  expect(await pullDatabase()).toBe(true);
  expect(dumps).toEqual([database, database]);
});

test("of old files on the platform, only forgotten dumps go", async () => {
  const { fixture, remotePath, site } = connected;
  vi.spyOn(fixture.services.importSite, "connectVel").mockReturnValue({ run: async () => site } as never);
  const kept = ["vendor/autoload.php", "vendor/composer/autoload_real.php", "autoload.php"];
  const forgotten = ["autoload-5f.sql", ".autoload-5f.sql.x8Kd2a", "autoload.sql"];
  const privateFolder = join(remotePath, "_velprivate");
  for (const name of [...kept, ...forgotten]) fixture.write({ [join(privateFolder, name)]: "" });
  const execute = pulls.sshExec.bind(pulls);
  // As if two hours had passed.
  vi.spyOn(pulls, "sshExec").mockImplementation((request) =>
    execute({ ...request, command: request.command.replace("-cmin +120", "-cmin -120") }),
  );
  expect(await pullDatabase()).toBe(true);
  expect([...kept, ...forgotten].filter((name) => existsSync(join(privateFolder, name)))).toEqual(kept);
  for (const name of ["vendor", "autoload.php"]) rmSync(join(privateFolder, name), { recursive: true });
});

test("people read when the platform has no room for the dump", async () => {
  const { banners, outside, remotePath } = connected;
  await outside.hosting.gateway.fillDisk();
  expect(await pullDatabase()).toBe(false);
  await outside.hosting.gateway.freeDisk();
  expect(banners).toMatchObject([{ message: expect.stringContaining("The disk there may be full.") as string }]);
  expect(readdirSync(join(remotePath, "_velprivate")).join()).not.toContain("autoload");
});

test("people read which view keeps the platform from making a dump", async () => {
  const complaint = "mysqldump: View 'shop.sales' references invalid table(s)";
  const execute = pulls.sshExec.bind(pulls);
  vi.spyOn(pulls, "sshExec").mockImplementation((request) =>
    execute({ ...request, command: `wp() { echo "${complaint}" >&2; return 2; }; ${request.command}` }),
  );
  expect(await pullDatabase()).toBe(false);
  expect(connected.banners).toMatchObject([{ message: expect.stringContaining(complaint) as string }]);
  expect(readdirSync(join(connected.remotePath, "_velprivate")).join()).not.toContain("running");
});

test.each([
  ["a$(id)", `"a$(id)" can't be the prefix`],
  ["", "table_prefix not found"],
])("tables with the prefix %j are not imported", async (prefix, reason) => {
  const connectVel = vi.spyOn(connected.fixture.services.importSite, "connectVel");
  connected.writeRemote("wp-config.php", `<?php\n$table_prefix = '${prefix}';\n`);
  expect(await pullDatabase()).toBe(false);
  expect(connected.banners).toMatchObject([
    { id: "pulling-error", message: expect.stringContaining(reason) as string },
  ]);
  expect(connectVel).not.toHaveBeenCalled();
  expect(readdirSync(join(connected.remotePath, "_velprivate")).join()).not.toContain("autoload");
});

test("nobody reads that a site is as it was while it could not be put back", async () => {
  const { banners, fixture } = connected;
  fixture.services.userData.set("unfinished-changes", { shop: { isDone: false } });
  expect(await pullDatabase()).toBe(false);
  fixture.services.userData.remove("unfinished-changes");
  expect(banners.at(-1)!.message).toContain("still has to get back what it had");
  expect(banners.at(-1)!.message).not.toContain("is as it was before");
});

test("without its site, a pull says so to whoever asks", async () => {
  await expect(pulls.pull({ ...connected.connectArgs, localSiteId: "gone" })).rejects.toThrow("no site");
  expect([connected.fixture.news, connected.banners]).toEqual([[], []]);
});

test("whoever signs out during a pull reads that this was why", async () => {
  const { rsync, sshKey, userData } = connected.fixture.services;
  vi.spyOn(rsync, "run").mockImplementationOnce(async () => {
    userData.remove("velOAuth");
    await sshKey.removeSSHKey();
    return "";
  });
  expect(await pulls.pull({ ...connected.connectArgs, includeSql: true })).toBe(false);
  expect(connected.banners).toMatchObject([
    { id: "pulling-error", message: expect.stringContaining("You are signed out of Veltrane.") as string },
  ]);
});
