import { randomBytes } from "node:crypto";
import { once } from "node:events";
import {
  appendFileSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { Route } from "../../../../../test/standIns/StandIn.ts";
import type { SenderEvent } from "../../../../shell/shell.ts";
import type { Site } from "../../../../shared/models/Site.ts";
import { readFolder } from "../testing/readFolder.ts";
import { TarnwellPushService } from "./TarnwellPushService.ts";
import { HostedPair } from "./testing/HostedPair.ts";

const migrationPath = "olderHosting/api/v2/:kind/:site/partial_migrations/:migration";
const upload = "PUT archives/:migration/archive";
const start: Route = `PUT ${migrationPath}`;
const upgrade = "POST olderHosting/api/v2/:kind/:site/upgrades";

let pair: HostedPair;
let pushes: TarnwellPushService;

beforeAll(async () => {
  pair = await HostedPair.start();
  pushes = new TarnwellPushService(pair.services);
});
beforeEach(() => {
  pair.wordPressVersion = "6.1.1";
  for (const site of pair.outside.olderHosting.sites.values()) site.wordpress.version = "6.1.1";
  rmSync(join(pair.remotePath, "wp-content"), { recursive: true });
  pair.writeRemote({ "wp-content/themes/gone/style.css": "old", "wp-content/uploads/hours.txt": "From six" });
  writeFileSync(pair.remoteDatabase, "Remote");
});
afterEach(() => {
  vi.restoreAllMocks();
  pair.signIn();
  pair.outside.olderHosting.behave();
  for (const list of [pair.banners, pair.alerts, pair.fixture.news, pair.outside.olderHosting.requests])
    list.length = 0;
});
afterAll(() => pair.close());

const readRemote = (): Record<string, string> => ({
  ...readFolder(pair.remotePath),
  database: readFileSync(pair.remoteDatabase, "utf8"),
});
const press = (channel: string) => pair.fixture.messages.raise(channel, {} as SenderEvent, []);

/** A site of which the platform has nothing yet. */
function addSite(id: string): Site {
  const site = pair.addSite(id);
  pair.writeDatabase(
    site,
    "CREATE TABLE `wp_posts` (\n  `ID` int\n);\nINSERT INTO `wp_options` VALUES (1,'wp_user_roles','',1);\n",
  );
  pair.writeLocal(site, { "wp-content/themes/own/.git/HEAD": "mine" });
  return site;
}

test("the platform gets all that differs, with the database as it names its tables, and the newer WordPress", async () => {
  const site = addSite("whole");
  const tool = join(pair.fixture.folder, "tool.php");
  writeFileSync(tool, "linked");
  symlinkSync(tool, join(site.paths.webRoot, "wp-content/tool.php"));
  pair.writeRemote({ "wp-content/object-cache.php": "of the server" });
  const before = pair.read(site);
  const { sites, requests } = pair.outside.olderHosting;
  sites.get("sites/12")!.wordpress.db_prefix = "shop_";
  sites.get("sites/12")!.wordpress.version = "6.0.3";
  await pushes.pushToSite(pair.describeTransfer(site));
  sites.get("sites/12")!.wordpress.db_prefix = "wp_";
  expect(pair.banners).toEqual([
    { siteID: "whole", id: "site-pushed", title: "Push complete!", message: "whole is processing on Tarnwell." },
  ]);
  expect(readRemote()).toEqual({
    "wp-config.php": expect.any(String) as string,
    "wp-content": "folder",
    "wp-content/object-cache.php": "of the server",
    "wp-content/themes": "folder",
    "wp-content/themes/own": "folder",
    "wp-content/themes/own/style.css": "old",
    "wp-content/tool.php": "linked",
    "wp-content/uploads": "folder",
    "wp-content/uploads/hours.txt": "From six",
    database:
      "CREATE TABLE `shop_posts` (\n  `ID` int\n);\nINSERT INTO `shop_options` VALUES (1,'shop_user_roles','',1);\n",
  });
  // Also in the times of their files.
  const { syncInstructions } = await pair.compare(site, "push");
  expect(syncInstructions).toEqual({ add: [], ln: [], mkdir: [], rm: [] });
  const changes = requests.filter(({ method }) => method !== "GET").map(({ method, path }) => `${method} ${path}`);
  expect(changes).toEqual([
    expect.stringMatching(/^POST .*partial_migrations$/),
    expect.stringMatching(/^PUT .*archive$/),
    expect.stringMatching(/^POST .*upgrades$/),
    expect.stringMatching(/^PUT .*partial_migrations/),
    expect.stringMatching(/^POST .*partial_migrations$/),
  ]);
  expect(pair.read(site)).toEqual(before);
  expect(new Set(pair.fixture.news)).toEqual(
    new Set(["preparing", "v2", "processing"].map((name) => `whole pushing_${name}`).concat("whole running")),
  );
  expect(pair.services.connectHistory.getEvents("whole")).toMatchObject([
    { direction: "push", environment: "production", remoteInstallName: "Candle Works" },
  ]);
});

test("chosen files go alone, and a database too", async () => {
  const site = addSite("parts");
  const { partialMigrationID, syncInstructions } = await pair.compare(site, "push");
  expect(syncInstructions.rm).toEqual(["./wp-content/themes/gone", "./wp-content/themes/gone/style.css"]);
  const before = readRemote();
  const request = pair.describeTransfer(site, { includeSql: false });
  const chosen = { add: [], ln: [], mkdir: [], rm: ["./wp-content/themes/gone/style.css"] };
  await pushes.push({ ...request, partialMigrationID, syncInstructions: chosen });
  const { "wp-content/themes/gone/style.css": _, ...rest } = before;
  expect(readRemote()).toEqual(rest);
  await pushes.pushToSite(pair.describeTransfer(site, { dbOnly: true }));
  expect(readRemote()).toEqual({ ...rest, database: expect.stringContaining("wp_user_roles") as string });
  expect(pair.banners).toMatchObject([{ id: "site-pushed" }, { id: "site-pushed" }]);
});

test("people are offered the newer WordPress of the platform once, and told of one that it doesn't have", async () => {
  const site = addSite("older");
  const coreUpdate = vi.spyOn(pair.services.wpCli, "coreUpdate").mockRejectedValue(new Error("Download failed."));
  pair.wordPressVersion = "5.9.5";
  // The staging copy is older, but the site itself counts.
  pair.outside.olderHosting.sites.get("staging_sites/stg_12")!.wordpress.version = "5.9.5";
  await pushes.pushToSite(pair.describeTransfer(site, { environment: "staging" }));
  await pushes.pushToSite(pair.describeTransfer(site));
  const channel = "update-wordpress-pusher-older";
  expect(pair.alerts).toMatchObject([
    [{ title: "You need to update WordPress first!", buttonText: "Update to WordPress 6.1.1" }, channel],
    [{}, channel],
  ]);
  press(channel);
  press(channel);
  expect(coreUpdate).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ id: "older" }), "6.1.1");
  await expect.poll(() => pair.banners.splice(0)).toMatchObject([{ siteID: "older", id: "updating-error" }]);

  pair.wordPressVersion = "99.0";
  await pushes.pushToSite(pair.describeTransfer(site));
  expect(pair.alerts.at(-1)).toMatchObject([{ title: "Uh-oh! Unsupported version of WordPress." }]);
  expect([pair.banners, pair.fixture.news.at(-1)]).toEqual([[], "older running"]);
  expect(pair.outside.olderHosting.listRequests(upload)).toEqual([]);
});

const untouched = "Nothing has changed on Tarnwell.";
const maybeTouched = "Tarnwell may have begun to change the site there.";

test.each<[string, () => unknown, string]>([
  [
    "a refused upload",
    () => misbehave(upload, 403),
    `Tarnwell has refused the upload with HTTP 403 Forbidden. ${untouched}`,
  ],
  ["an upload without an answer of its own", () => misbehave(upload, 204), `HTTP 204 No Content. ${untouched}`],
  [
    "a web page in place of an answer",
    () =>
      pair.outside.olderHosting.misbehave(upload, {
        headers: { "content-type": "text/html" },
        body: "<h1>Sign in</h1>",
      }),
    `A web page came in place of Tarnwell's answer. ${untouched}`,
  ],
  [
    "a sign-out in the middle",
    () => pair.signOutSoon(),
    `You are signed out of Tarnwell. Please sign in again. ${untouched}`,
  ],
  [
    "a look at a site without WordPress",
    () =>
      pair.outside.olderHosting.misbehave("GET olderHosting/api/v2/:kind/:site", { body: '{"name":"Candle Works"}' }),
    `Tarnwell is still preparing "Candle Works". Please try again in a few minutes. ${untouched}`,
  ],
  ["a lost connection", () => pair.outside.olderHosting.misbehave(upload, "cut"), untouched],
  [
    "a dump that fails",
    () => vi.spyOn(pair.services.siteDatabase, "dump").mockRejectedValue(new Error("Got error 1045")),
    `Got error 1045. ${untouched}`,
  ],
  ["a refused start", () => misbehave(start, 422), untouched],
  ["a start without an answer", () => misbehave(start, 503), maybeTouched],
  [
    "a refused WordPress",
    () => {
      pair.outside.olderHosting.sites.get("sites/12")!.wordpress.version = "6.0.3";
      misbehave(upgrade, 422);
    },
    untouched,
  ],
  [
    "a start that is refused after that of a newer WordPress",
    () => {
      pair.outside.olderHosting.sites.get("sites/12")!.wordpress.version = "6.0.3";
      misbehave(start, 422);
    },
    maybeTouched,
  ],
  ["no files", () => rmSync(pair.services.siteData.getSite("nofiles")!.paths.webRoot, { recursive: true }), untouched],
])("%s leaves the platform as it was, and people read why", async (what, arrange, reason) => {
  const site = addSite(what.replace(/\W/g, ""));
  arrange();
  const [before, remote] = [pair.read(site), readRemote()];
  await pushes.pushToSite(pair.describeTransfer(site));
  expect(pair.banners).toMatchObject([{ id: "pushing-error", message: expect.stringContaining(reason) as string }]);
  expect([pair.read(site), readRemote(), pair.fixture.news.at(-1)]).toEqual([before, remote, `${site.id} running`]);
});

test("a push has worked when only the last answer is lost", async () => {
  const site = addSite("lost");
  pair.outside.olderHosting.misbehave(start, "cut", 1);
  expect(await pushes.pushToSite(pair.describeTransfer(site))).toBe(true);
  expect(pair.banners).toMatchObject([{ id: "site-pushed" }]);
});

const misbehave = (route: Route, status: number) => pair.outside.olderHosting.misbehave(route, { status });

test("a log that grows meanwhile doesn't stop a push", async () => {
  const site = addSite("busy");
  const log = join(site.paths.webRoot, "wp-content", "busy.log");
  const size = 4_000_000;
  writeFileSync(log, randomBytes(size));
  const timer = setInterval(() => appendFileSync(log, "Another line"), 5);
  await pushes.pushToSite(pair.describeTransfer(site));
  clearInterval(timer);
  expect(pair.banners).toMatchObject([{ id: "site-pushed" }]);
  expect(statSync(join(pair.remotePath, "wp-content", "busy.log")).size).toBeGreaterThanOrEqual(size);
});

test("an archive that the platform accepts before it has all of it is not unpacked", async () => {
  const site = addSite("early");
  writeFileSync(join(site.paths.webRoot, "wp-content", "photo.jpg"), randomBytes(20_000_000));
  const server = createServer((request, response) => {
    request.once("data", () => response.end("Thanks", () => request.socket.destroy()));
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  const { port } = server.address() as AddressInfo;
  const migration = { id: "1", status: "ready", archive_url: `http://127.0.0.1:${port}/` };
  const { partialMigrationID, syncInstructions } = await pair.compare(site, "push");
  pair.outside.olderHosting.misbehave(`GET ${migrationPath}`, { body: JSON.stringify(migration) });
  await pushes.push({ ...pair.describeTransfer(site, { includeSql: false }), partialMigrationID, syncInstructions });
  server.close();
  expect(pair.banners).toMatchObject([{ id: "pushing-error", message: expect.stringContaining(untouched) as string }]);
  expect(pair.outside.olderHosting.listRequests(start)).toEqual([]);
});

test("a push doesn't delete what is away only for a moment", async () => {
  const site = addSite("changing");
  pair.writeRemote({ "wp-content/themes/own/style.css": "old" });
  const { webRoot } = site.paths;
  const listDownloads = () => pair.outside.olderHosting.listRequests("GET archives/:migration/index");
  const changed = pair.services.siteQueue.run(site.id, async () => {
    renameSync(webRoot, `${webRoot}-away`);
    mkdirSync(webRoot);
    await expect.poll(listDownloads).not.toEqual([]);
    rmSync(webRoot, { recursive: true });
    renameSync(`${webRoot}-away`, webRoot);
  });
  const { syncInstructions } = await pair.compare(site, "push");
  expect(syncInstructions.rm).toEqual(["./wp-content/themes/gone", "./wp-content/themes/gone/style.css"]);
  await changed;
});

test.each([
  [[], `Nothing to push! ${untouched}`],
  [["./wp-content/deleted.php"], "The files to push are no longer there."],
])("of the files %j there is nothing to push", async (add, reason) => {
  const site = addSite(`nothing${add.length}`);
  const { partialMigrationID } = await pair.compare(site, "push");
  const remote = readRemote();
  const syncInstructions = { add, ln: [], mkdir: [], rm: [] };
  const request = pair.describeTransfer(site, { includeSql: false });
  await pushes.push({ ...request, partialMigrationID, syncInstructions });
  expect(pair.banners).toMatchObject([{ id: "pushing-error", message: expect.stringContaining(reason) as string }]);
  expect(readRemote()).toEqual(remote);
});

test("an upload that is cancelled ends at once, and its platform does nothing", async () => {
  const site = addSite("cancelled");
  const [before, remote] = [pair.read(site), readRemote()];
  pair.outside.olderHosting.misbehave(upload, "silence");
  const pushed = pushes.pushToSite(pair.describeTransfer(site));
  await expect.poll(() => pair.outside.olderHosting.listRequests(upload)).not.toEqual([]);
  press("ConnectV2.push.cancelled.cancel");
  await pushed;
  expect([pair.banners, pair.read(site), readRemote()]).toEqual([[], before, remote]);
  expect(pair.outside.olderHosting.listRequests(start)).toEqual([]);
});
