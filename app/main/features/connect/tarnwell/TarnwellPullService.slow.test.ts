import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { buffer } from "node:stream/consumers";
import { create, WriteEntry } from "tar";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { Route } from "../../../../../test/standIns/StandIn.ts";
import type { SenderEvent } from "../../../../shell/shell.ts";
import type { Site } from "../../../../shared/models/Site.ts";
import type { SyncInstructions } from "../../../../shared/types/ConnectManifest.ts";
import type { HostConnection } from "../../../../shared/types/SiteJSON.ts";
import { readFolder } from "../testing/readFolder.ts";
import { PulledContent } from "./PulledContent.ts";
import { TarnwellPullService } from "./TarnwellPullService.ts";
import { HostedPair } from "./testing/HostedPair.ts";

const migrationRoute = "GET olderHosting/api/v2/:kind/:site/partial_migrations/:migration";
const siteRoute = "GET olderHosting/api/v2/:kind/:site";
const archiveRoute = "GET archives/:migration/archive";

let pair: HostedPair;
let pulls: TarnwellPullService;

beforeAll(async () => {
  pair = await HostedPair.start();
  pulls = new TarnwellPullService(pair.services);
});
beforeEach(() => {
  rmSync(join(pair.remotePath, "wp-content"), { recursive: true });
  pair.writeRemote({ "wp-content/themes/own/style.css": "new!", "wp-content/uploads/hours.txt": "From six" });
  writeFileSync(pair.remoteDatabase, "INSERT INTO wp_posts VALUES ('Remote')");
});
afterEach(() => {
  vi.restoreAllMocks();
  pair.signIn();
  pair.outside.olderHosting.behave();
  pair.outside.olderHosting.failsMigrations = false;
  for (const list of [pair.banners, pair.fixture.news, pair.fixture.trashed]) list.length = 0;
});
afterAll(() => pair.close());

const connection: HostConnection = { hostId: "tarnwell", remoteSiteId: "12" };
const error = (siteID: string, reason: string) => ({
  siteID,
  id: "pulling-error",
  message: expect.stringMatching(
    new RegExp(`${reason}.*Your site on this computer is as it was before\\.$`, "s"),
  ) as string,
});

test("a site gets all that differs, and keeps what no list names", async () => {
  const site = pair.addSite("whole");
  pair.writeLocal(site, {
    "wp-content/themes/gone/style.css": "old",
    "wp-content/themes/kept/style.css": "old",
    "wp-content/themes/kept/.git/HEAD": "mine",
    "wp-content/uploads/own.jpg": "mine",
  });
  pair.writeRemote({ "wp-content/new/page.php": "new", ".htaccess": "RewriteEngine On" });
  pair.writeRemote({ "wp-content/object-cache.php": "of the server" });
  mkdirSync(join(pair.remotePath, "wp-content/empty"));
  symlinkSync("page.php", join(pair.remotePath, "wp-content/new/link.php"));
  await pulls.pullToSite(pair.describeTransfer(site, { connection }));
  expect(pair.services.siteData.getSite("whole")!.hostConnections).toEqual([connection]);
  expect(pair.banners).toEqual([
    {
      siteID: "whole",
      id: "site-pulled",
      title: "Pull complete!",
      message: "Candle Works has been successfully pulled from Tarnwell.",
    },
  ]);
  expect(pair.read(site).database).toBe("INSERT INTO wp_posts VALUES ('Remote')");
  const files = Object.entries(readFolder(site.paths.webRoot)).filter(([, text]) => text !== "folder");
  expect(Object.fromEntries(files)).toEqual({
    ".htaccess": "RewriteEngine On",
    "wp-config.php": expect.stringContaining("$table_prefix = 'wp_';") as string,
    "wp-includes/version.php": "<?php",
    "wp-content/themes/own/style.css": "new!",
    "wp-content/themes/kept/.git/HEAD": "mine",
    "wp-content/new/page.php": "new",
    "wp-content/new/link.php": "-> page.php",
    "wp-content/uploads/hours.txt": "From six",
    "wp-content/uploads/own.jpg": "mine",
  });
  expect(readFolder(site.paths.webRoot)).toHaveProperty("wp-content/empty", "folder");
  expect(new Set(pair.fixture.news)).toEqual(
    new Set(["pulling_request_backup", "pulling", "pulling_finalizing", "running"].map((status) => `whole ${status}`)),
  );
  expect(pair.services.connectHistory.getEvents("whole")).toMatchObject([
    { direction: "pull", environment: "production", remoteInstallName: "Candle Works" },
  ]);
});

test("a database comes alone, and chosen files leave the database as it is", async () => {
  const site = pair.addSite("parts");
  const before = pair.read(site);
  await pulls.pullToSite(pair.describeTransfer(site, { environment: "staging", dbOnly: true }));
  expect(pair.banners).toMatchObject([{ id: "site-pulled", message: expect.stringMatching(/^Candle Works has/) }]);
  const { database, ...files } = pair.read(site);
  expect(database).toContain("staging.candleworks");
  expect(files).toMatchObject({ "app/public/wp-content/themes/own/style.css": "old" });

  const manifest = await pair.services.connectManifestTarnwell.create(7, "pull", "12", "production", "parts", true);
  expect(manifest.manifestRequestToken).toBe(7);
  const { partialMigrationID = "" } = manifest.response as { partialMigrationID?: string };
  const request = { ...pair.describeTransfer(site, { includeSql: false }), partialMigrationID };
  const none = { add: [], rm: [], ln: [], mkdir: [] };
  const hours = "wp-content/uploads/hours.txt";
  await pulls.pull({ ...request, syncInstructions: { ...none, add: [`./${hours}`] } });
  const expected: Record<string, string | undefined> = {
    ...before,
    database,
    "app/public/wp-config.php": expect.any(String) as string,
    "app/public/wp-content/uploads": "folder",
    [`app/public/${hours}`]: "From six",
  };
  await pair.fixture.waitForTurn(site.id);
  expect(pair.read(site)).toEqual(expected);
  // There is nothing to pack.
  await pulls.pull({ ...request, syncInstructions: { ...none, rm: [`./${theme}`] } });
  delete expected[`app/public/${theme}`];
  await pair.fixture.waitForTurn(site.id);
  expect(pair.read(site)).toEqual(expected);
});

test.each([
  [true, "new!"],
  [false, "edited"],
])("a file that was edited since it was listed is replaced only if all are wanted: %s", async (fullSync, expected) => {
  const site = pair.addSite(`edited-${fullSync}`);
  pair.fixture.messages.on("updateSiteStatus", (_event, id: string, status: string) => {
    if (id !== site.id || status !== "pulling") return;
    pair.writeLocal(site, { [theme]: "edited" });
    utimesSync(join(site.paths.webRoot, theme), new Date(), Date.now() / 1000 + 60);
  });
  utimesSync(join(site.paths.webRoot, theme), 0, 0);
  await pulls.pullToSite(pair.describeTransfer(site, { fullSync }));
  expect(pair.read(site)[`app/public/${theme}`]).toBe(expected);
});

test("what a site links to from elsewhere is left alone", async () => {
  const site = pair.addSite("linked");
  const repository = join(pair.fixture.folder, "repository");
  pair.fixture.write({ [join(repository, "style.css")]: "my own", [join(repository, "old.css")]: "" });
  const theme = join(site.paths.webRoot, "wp-content/themes/own");
  rmSync(theme, { recursive: true });
  symlinkSync(repository, theme);
  await pulls.pullToSite(pair.describeTransfer(site, { includeSql: false }));
  expect(pair.banners).toMatchObject([{ id: "site-pulled" }]);
  expect(readFolder(repository)).toEqual({ "style.css": "my own", "old.css": "" });
  expect(readFolder(theme)).toEqual({ "style.css": "new!" });
});

test("folders and links are the same after each pull, whatever was in their place", async () => {
  const site = pair.addSite("replaced");
  pair.writeLocal(site, { "wp-content/shop": "a file" });
  symlinkSync("nowhere", join(site.paths.webRoot, "wp-content/cart"));
  pair.writeRemote({ "wp-content/shop/inc/page.php": "shop", "wp-content/cart/inc/page.php": "cart" });
  symlinkSync("shop", join(pair.remotePath, "wp-content/tools"));
  const expected = readFolder(join(pair.remotePath, "wp-content"));
  for (let time = 1; time <= 2; time++) {
    await pulls.pullToSite(pair.describeTransfer(site));
    expect(pair.banners.at(-1)).toMatchObject({ id: "site-pulled" });
    expect(readFolder(join(site.paths.webRoot, "wp-content"))).toEqual(expected);
  }
  for (const name of ["shop", "tools"]) {
    rmSync(join(pair.remotePath, "wp-content", name), { recursive: true });
    symlinkSync("cart", join(pair.remotePath, "wp-content", name));
  }
  await pulls.pullToSite(pair.describeTransfer(site));
  expect(pair.read(site)).toMatchObject({
    "app/public/wp-content/tools": "-> cart",
    // A link can't take the place of a folder, which must not be left empty then.
    "app/public/wp-content/shop/inc/page.php": "shop",
  });
});

test("a linked file is replaced when its content is older, be the link as new as it may", async () => {
  const site = pair.addSite("linkedfile");
  const file = join(pair.fixture.folder, "linked.css");
  pair.fixture.write({ [file]: "my own" });
  utimesSync(file, 0, 0);
  rmSync(join(site.paths.webRoot, theme));
  symlinkSync(file, join(site.paths.webRoot, theme));
  utimesSync(join(pair.remotePath, theme), 60, 60);
  await pulls.pullToSite(pair.describeTransfer(site, { fullSync: false }));
  expect([pair.read(site)[`app/public/${theme}`], readFileSync(file, "utf8")]).toEqual(["new!", "my own"]);
});

const otherDrive = "/dev/shm";
const hasOtherDrive = existsSync(otherDrive) && statSync(otherDrive).dev !== statSync(tmpdir()).dev;

test.runIf(hasOtherDrive)("the files of a site may lie on another drive", async () => {
  const site = pair.addSite("drive");
  const folder = mkdtempSync(join(otherDrive, "orvel-"));
  cpSync(site.paths.webRoot, join(folder, "public"), { recursive: true });
  rmSync(site.paths.webRoot, { recursive: true });
  symlinkSync(join(folder, "public"), site.paths.webRoot);
  await pulls.pullToSite(pair.describeTransfer(site));
  const files = readFolder(folder);
  rmSync(folder, { recursive: true });
  expect(pair.banners).toMatchObject([{ id: "site-pulled" }]);
  expect(files).toMatchObject({ [`public/${theme}`]: "new!" });
});

async function pack(...entries: WriteEntry[]): Promise<Buffer> {
  return await buffer(create({ gzip: true }, entries));
}

const theme = "wp-content/themes/own/style.css";
const dump = new WriteEntry({ path: ".connect-pull.sql" }, "INSERT");

/** What goes wrong, and what people read. */
const failures: [what: string, arrange: () => unknown, reason: string][] = [
  ["a sign-out in the middle", () => pair.signOutSoon(), "You are signed out of Tarnwell"],
  [
    "a look at a site without WordPress",
    () => misbehave(siteRoute, '{"name":"Candle Works"}'),
    'still preparing "Candle Works"',
  ],
  ["an index without files", () => misbehave("GET archives/:migration/index", "{}"), "list of files can't be read"],
  ["an empty index", () => misbehave("GET archives/:migration/index", '{"files":[]}'), "lists no files"],
  ["a refused manifest", () => misbehave("PUT archives/:migration/manifest", "", 403), "HTTP 403"],
  ["a migration that fails", () => (pair.outside.olderHosting.failsMigrations = true), "reports that it has failed"],
  ["a refused archive", () => misbehave(archiveRoute, "", 404), "HTTP 404"],
  ["an archive that is cut", () => pair.outside.olderHosting.misbehave(archiveRoute, "cut"), "can't be used"],
  ["half an archive", async () => misbehave(archiveRoute, (await pack(dump)).subarray(0, 60)), "can't be used"],
  ["an archive without the files", async () => misbehave(archiveRoute, await pack(dump)), "has sent no files"],
  [
    "an archive without the database",
    async () => misbehave(archiveRoute, await pack(new WriteEntry({ path: theme }, "new"))),
    "has sent no database",
  ],
  [
    "an empty database",
    async () =>
      misbehave(
        archiveRoute,
        await pack(new WriteEntry({ path: theme }, "new"), new WriteEntry({ path: ".connect-pull.sql" }, "")),
      ),
    "is empty",
  ],
  [
    "a failed import",
    () => vi.spyOn(pair.services, "importSQLFile").mockRejectedValue(new Error("Unknown table")),
    "Unknown table",
  ],
  [
    "a full disk at the very end",
    () =>
      vi
        .spyOn(pair.services.changeSiteDomain, "changeSiteDomainToHost")
        .mockRejectedValue(new Error("ENOSPC: no space left on device, write")),
    "The disk is full",
  ],
];

const misbehave = (route: Route, body: string | Buffer, status = 200) =>
  pair.outside.olderHosting.misbehave(route, { status, body });

test.each(failures)("after %s, the site is as it was", async (what, arrange, reason) => {
  const id = what.replace(/\W/g, "");
  const site = pair.addSite(id);
  pair.writeLocal(site, { "wp-content/themes/gone/style.css": "old" });
  const before = pair.read(site);
  await arrange();
  await pulls.pullToSite(pair.describeTransfer(site, { connection }));
  expect(pair.banners).toMatchObject([error(id, reason)]);
  expect(pair.read(site)).toEqual(before);
  expect([pair.fixture.news.at(-1), pair.fixture.running.has(id)]).toEqual([`${id} running`, true]);
  expect(pair.services.siteData.getSite(id)!.hostConnections ?? null).toBeNull();
});

test("instructions can't reach outside the site", async () => {
  const site = pair.addSite("outside");
  const before = pair.read(site);
  const instructions = ["add", "ln", "mkdir", "rm"].map((operation): SyncInstructions => {
    return { add: [], ln: [], mkdir: [], rm: [], [operation]: ["./../../x"] };
  });
  for (const each of instructions) {
    expect(() => new PulledContent("", site.paths.webRoot, each, false)).toThrow("outside");
  }
  const { partialMigrationID } = await pair.compare(site, "pull");
  const syncInstructions = instructions[0]!;
  await pulls.pull({ ...pair.describeTransfer(site), partialMigrationID, syncInstructions });
  expect(pair.banners).toMatchObject([error(site.id, "outside")]);
  expect(pair.read(site)).toEqual(before);
});

/** Cancels like a button in a window. */
const press = (channel: string) => pair.fixture.messages.raise(channel, {} as SenderEvent, []);
const cancelPull = (site: Site) => press(`pullService.cancel.${site.id}`);

/** When people cancel, and which request waits for its answer meanwhile. */
const moments: [string, Route][] = [
  ["the platform describes the site", siteRoute],
  ["the platform lists files", migrationRoute],
  ["the list arrives", "GET archives/:migration/index"],
  ["the platform learns what to pack", "PUT archives/:migration/manifest"],
  ["the archive arrives", archiveRoute],
];

test.each(moments)("a pull that is cancelled while %s ends at once and changes nothing", async (moment, route) => {
  const site = pair.addSite(moment.replaceAll(" ", ""));
  const before = pair.read(site);
  pair.outside.olderHosting.requests.length = 0;
  pair.outside.olderHosting.misbehave(route, "silence");
  const pulled = pulls.pullToSite(pair.describeTransfer(site));
  await expect.poll(() => pair.outside.olderHosting.listRequests(route)).not.toEqual([]);
  cancelPull(site);
  await pulled;
  expect([pair.banners, pair.fixture.news.at(-1)]).toEqual([[], `${site.id} running`]);
  expect(pair.read(site)).toEqual(before);
});

test.each([
  ["people cancel its pull", cancelPull, 1],
  ["people delete it", ({ id }: Site) => pair.fixture.messages.emit(`pullService.cancel.${id}`), 0],
])("a site that was made for a pull is taken back if %s", async (when, cancel, times) => {
  const site = pair.addSite(`new${when.length}`);
  const removeSite = vi.spyOn(pair.services.addSite, "removeSiteForPull").mockResolvedValue();
  pair.fixture.running.delete(site.id);
  vi.spyOn(pair.fixture, "startSite").mockImplementation(() => cancel(site));
  await pulls.pullToSite(pair.describeTransfer(site, { requiresProvisioning: true }));
  expect(removeSite).toHaveBeenCalledTimes(times);
  expect(pair.banners).toEqual([]);
});

test("a pull goes on when all sites are stopped, and people see that", async () => {
  const site = pair.addSite("stopped");
  const { sendIPCEvent } = pair.services;
  pair.outside.olderHosting.misbehave(migrationRoute, { delayMs: 300 }, 1);
  const pulled = pulls.pullToSite(pair.describeTransfer(site));
  await expect.poll(() => pair.fixture.news).toContain("stopped pulling_request_backup");
  pair.fixture.running.delete(site.id);
  sendIPCEvent("updateSiteStatus", site.id, "halted");
  sendIPCEvent("siteStopped", site);
  expect(pair.fixture.news.at(-1)).toBe("stopped pulling_request_backup");
  await pulled;
  expect([pair.fixture.news.at(-1), pair.fixture.running.has(site.id)]).toEqual(["stopped running", true]);
  await pair.fixture.waitForTurn(site.id);
});

test("what people had in the folder of a new site goes to the trash", async () => {
  const site = pair.addSite("folder");
  await pulls.pullToSite(pair.describeTransfer(site, { requiresProvisioning: true }));
  expect(pair.banners).toMatchObject([{ id: "site-pulled" }]);
  await pair.fixture.waitForTurn(site.id);
  // People know it by the site's name.
  expect(pair.fixture.trashed.map((path) => basename(path).split(" ")[0])).toEqual(["folder"]);
});

test("of two pulls into one site, the later one wins with all of its files", async () => {
  const site = pair.addSite("contested");
  const other = pair.outside.olderHosting.getPlace("sites/15");
  pair.fixture.write({ [join(other.publicPath, "wp-content/other.txt")]: "other" });
  const pulled = ["12", "15"].map((tarnwellSiteID) =>
    pulls.pullToSite(pair.describeTransfer(site, { includeSql: false, tarnwellSiteID })),
  );
  expect(await Promise.all(pulled)).toEqual([true, true]);
  const { syncInstructions } = await pair.compare(site, "pull", { tarnwellSiteID: "15" });
  expect(syncInstructions).toEqual({ add: [], rm: [], ln: [], mkdir: [] });
});

test("a site whose files are gone gets all of them again", async () => {
  const site = pair.addSite("emptied");
  rmSync(site.paths.webRoot, { recursive: true });
  const { syncInstructions } = await pair.compare(site, "pull");
  expect(syncInstructions.add).toContain(`./${theme}`);
});

test("several at once don't disturb each other", async () => {
  const sites = ["first", "second", "third"].map((id) => pair.addSite(id));
  const before = pair.read(sites[1]!);
  const pulled = Promise.all(sites.map((site) => pulls.pullToSite(pair.describeTransfer(site))));
  cancelPull(sites[1]!);
  await pulled;
  expect(pair.banners.map(({ siteID, id }) => `${siteID} ${id}`).toSorted()).toEqual([
    "first site-pulled",
    "third site-pulled",
  ]);
  for (const site of [sites[0]!, sites[2]!]) {
    expect(pair.read(site)).toMatchObject({
      [`app/public/${theme}`]: "new!",
      database: expect.stringContaining("Remote"),
    });
  }
  expect(pair.read(sites[1]!)).toEqual(before);
  // Both sides are alike now, also in the times of their files.
  const { syncInstructions } = await pair.compare(sites[0]!, "pull");
  expect(syncInstructions).toEqual({ add: [], rm: [], ln: [], mkdir: [] });
});

test("a manifest that is cancelled has a token that nobody waits for", async () => {
  pair.addSite("listed");
  const { connectManifestTarnwell } = pair.services;
  pair.outside.olderHosting.misbehave(migrationRoute, { delayMs: 100 });
  const reply = connectManifestTarnwell.create(1, "push", "12", "production", "listed");
  press("manifestService.listed.cancel");
  expect(await reply).toEqual({ manifestRequestToken: -1, response: {} });
  expect(press("manifestService.listed.cancel")).toBe(false);
  expect(await connectManifestTarnwell.create(2, "up" as "push", "12", "production", "listed")).toEqual({
    manifestRequestToken: 2,
    response: { errorCode: "error-indexing", details: expect.stringContaining("Invalid connectDirection") as string },
  });
});
