/*
 * Deletes sites from a SiteFixture with real files, and checks what is left on disk, in the
 * registry, in the trash and among the messages to the user. Database, hosts file and server
 * commands are replaced, so that each test can decide where a deletion fails. The recurring rule
 * is that data may go only once it is kept elsewhere, as a dump among the site's files or as raw
 * data in the trash. Other tests cover deletions that break off and are finished by recover, and
 * folders that must stay.
 */
import { existsSync, rmSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { HooksMain } from "../../../shared/hooks/HooksMain.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { DownloaderQueue } from "../../platform/downloads/DownloaderQueue.ts";
import type { HostsFileService } from "../hostsFile/HostsFileService.ts";
import type { Services } from "../../start/Services.ts";
import { findDataFolder } from "../siteDatabase/findDataFolder.ts";
import { SiteFixture } from "../siteProvisioner/testing/SiteFixture.ts";
import { SiteQueue } from "../registry/SiteQueue.ts";
import { findEntryScripts } from "../registry/findEntryScripts.ts";
import { DeleteSiteService } from "./DeleteSiteService.ts";

let fixture: SiteFixture;
let service: DeleteSiteService;
let services: Services;
const maybeUpdate = vi.fn<typeof HostsFileService.maybeUpdate>().mockResolvedValue(undefined);
const track = vi.fn<(status?: string) => void>();
/**
 * Gets its usual behaviour in beforeEach, which also ends a rejection that an earlier test has
 * set.
 */
const dump = vi.fn<(site: Site) => Promise<void>>();
const dumpOthers = vi.fn(async () => {});
/** Whose database does not start. */
let broken: string;

beforeEach(() => {
  vi.clearAllMocks();
  broken = "";
  fixture = new SiteFixture();
  // Leaves a file where a real dump would, so that tests can look for it on disk.
  dump.mockImplementation(async ({ paths }) => fixture.write({ [join(paths.sql, "local.sql")]: "" }));
  const getSiteServiceByRole = ({ id, paths }: Site) => ({
    runPath: join(paths.runData, "mariadb"),
    logsPath: join(paths.logs, "mariadb"),
    // Harmless commands in place of a database server: one that keeps running, and for a broken
    // site one that exits at once with a failure.
    start: () => [id === broken ? { binPath: "/bin/false" } : { binPath: "/bin/sleep", args: ["99"] }],
  });
  // For a broken site this never settles, so waiting for the database alone would never end.
  const waitForDB = ({ id }: Site) => (id === broken ? new Promise(() => {}) : Promise.resolve(true));
  // What is not replaced here comes from the fixture through the prototype.
  services = Object.create(fixture.services, {
    analyticsV2: { value: { trackEventWithStatus: () => track } },
    configTemplates: { value: { compileServiceConfigs: async () => {} } },
    hostsFile: { value: { maybeUpdate } },
    siteDatabase: { value: { dump, dumpOthers, waitForDB } },
    vuzererorServices: { value: { getSiteServiceByRole } },
  }) as Services;
  service = new DeleteSiteService(services);
});
afterEach(() => fixture.close());

/** With files, data of its servers, and servers that run. */
function addRunningSite(id: string, path?: string): Site {
  const site = fixture.addSite(id, path ? { path } : {});
  // The second file stands for the raw data of a database. Some tests expect it to survive, others
  // to go to the trash.
  fixture.write({ [join(site.longPath, "app", "index.php")]: "", [join(site.paths.runData, "mysql", "data")]: "" });
  fixture.running.add(id);
  return site;
}

/**
 * Reads the registry anew at each call, so it can be used before, during and after a deletion.
 */
const listSites = () => Object.keys(fixture.services.siteData.getSites());

test("several sites go at the same time, and the hosts file is asked for once", async () => {
  const sites = [addRunningSite("a"), addRunningSite("b")];
  addRunningSite("c");
  // The script of "c" is written too, to show that only those of deleted sites are removed.
  const scripts = ["a", "b", "c"].map((id) => findEntryScripts(id).posix);
  fixture.write(Object.fromEntries(scripts.map((path) => [path, ""])));
  fixture.services.sitesOrganization.getSiteGroups();
  const deleted: string[] = [];
  HooksMain.addAction("siteDeleted", (id) => deleted.push(id));
  const routed: string[][] = [];
  // Notes which sites are registered at each restart of the router. The last restart has to come
  // after both sites have left the registry.
  vi.spyOn(services.router, "restart").mockImplementation(async () => void routed.push(listSites()));
  // The unknown id "gone" must neither stop the other two nor show an error.
  await service.deleteSites({ siteIds: ["a", "gone", "b"], trashFiles: true });

  expect(listSites()).toEqual(["c"]);
  expect(fixture.services.sitesOrganization.getSiteGroupById("default").siteIds).toEqual(["c"]);
  // Sorted, because the order in which two simultaneous deletions finish is open.
  expect(fixture.trashed.toSorted()).toEqual(sites.map(({ longPath }) => longPath));
  expect(sites.map(({ paths }) => existsSync(paths.runData))).toEqual([false, false]);
  expect(scripts.map((path) => existsSync(path))).toEqual([false, false, true]);
  expect([...fixture.running]).toEqual(["c"]);
  expect(deleted.toSorted()).toEqual(["a", "b"]);
  expect(maybeUpdate).toHaveBeenCalledTimes(1);
  // Otherwise a new site with the same domain would not be found there.
  expect(routed.at(-1)).toEqual(["c"]);
  expect(fixture.errors).toEqual([]);
});

test.each([
  ["runs", true],
  ["runs", false],
  ["is halted", true],
  ["is halted", false],
])("a site that %s leaves a new dump among its files, in the trash or not: %s", async (state, trashFiles) => {
  const { paths } = addRunningSite("shop");
  // Even then a new dump is expected, though no server of the site runs when the deletion begins.
  if (state === "is halted") fixture.running.clear();
  const trashedDumps: boolean[] = [];
  // Looks at the moment of trashing, as a dump written later would miss the trash. It moves
  // nothing, which is why the dump is still found on disk below, even with trashFiles.
  fixture.trashItem = () => trashedDumps.push(existsSync(join(paths.sql, "local.sql")));
  await service.deleteSite({ site: { id: "shop" }, trashFiles });
  expect(trashedDumps).toEqual(trashFiles ? [true] : []);
  expect([existsSync(join(paths.sql, "local.sql")), existsSync(paths.runData), listSites()]).toEqual([true, false, []]);
});

test("whoever keeps the files keeps the site too until its dump finds room", async () => {
  const { paths } = addRunningSite("shop");
  // Fails just once. As the files are to be kept, the raw data must not go while there is no dump
  // of it.
  dump.mockRejectedValueOnce(new Error("No space left."));
  await service.deleteSite({ site: { id: "shop" }, trashFiles: false });
  expect([existsSync(paths.runData), listSites(), fixture.trashed]).toEqual([true, ["shop"], []]);
  // The site must not be left in the state "deleting" after the failure.
  expect(fixture.news).toEqual(["shop deleting", "shop deleting", "shop halted"]);
  expect(fixture.errors).toEqual(["Uh-oh! Unable to delete site. shop: No space left."]);
});

test.each([
  ["does not start", false, "Its database does not start.", () => (broken = "shop")],
  ["can't be dumped", true, "A table is damaged.", () => dump.mockRejectedValue(new Error("A table is damaged."))],
  ["has lost its folder", true, "is missing", ({ longPath }: Site) => rmSync(longPath, { recursive: true })],
])("a database that %s goes to the trash as it is", async (_, trashFiles, reason, damage) => {
  const site = addRunningSite("shop");
  // Runs after the site is there, since one of the cases removes its folder.
  damage(site);
  // Taken before the deletion: a folder that is already lost can't be expected in the trash.
  const hadFolder = existsSync(site.longPath);
  await service.deleteSite({ site: { id: "shop" }, trashFiles });
  // The raw data comes first, so that the only copy of the database is in the trash before the
  // site's files follow.
  expect(fixture.trashed).toEqual([site.paths.runData, ...(trashFiles && hadFolder ? [site.longPath] : [])]);
  // The pattern [^]* also matches line breaks, so the reason may stand in a later paragraph than
  // the folder.
  expect(fixture.errors).toEqual([expect.stringMatching(`in the folder "shop"[^]*${reason}`)]);
  expect([listSites(), existsSync(site.longPath)]).toEqual([[], !trashFiles]);
});

test("a site whose deletion is interrupted by the quit stays, with its database", async () => {
  const { paths } = addRunningSite("shop");
  // The quit is flagged before the dump fails. The same failure without the flag would send the
  // raw data to the trash and show an error, as in the test above.
  dump.mockImplementation(async () => {
    globalThis.quitFlags.willQuitApp = true;
    throw new Error("The server has gone away.");
  });
  await service.deleteSite({ site: { id: "shop" }, trashFiles: true });
  // The cast is enough here because the site's paths are all that is passed on.
  expect([listSites(), existsSync(findDataFolder({ paths } as Site))]).toEqual([["shop"], true]);
  expect([fixture.trashed, fixture.errors]).toEqual([[], []]);
});

test.each([
  ["its files", () => {}],
  ["a database that can't be dumped", () => dump.mockRejectedValue(new Error("A table is damaged."))],
])("a deletion that is killed after %s went to the trash is finished by the next start", async (_, prepare) => {
  const site = addRunningSite("shop");
  prepare();
  const { desktopShell } = services;
  // Moves the item but never returns, so the deletion stands still at this point as if the
  // application had been killed.
  const trashAndDie = async (path: string) => {
    await desktopShell.desktop.trashItem(path);
    await new Promise(() => {});
  };
  // Has a queue of its own, because the deletion that never ends would stay in a shared one. The
  // registry and the files are the same as for the other service.
  const killed = new DeleteSiteService(
    Object.create(services, {
      siteQueue: { value: new SiteQueue() },
      desktopShell: { value: { ...desktopShell, desktop: { trashItem: trashAndDie } } },
    }) as Services,
  );
  // Not awaited, since it never settles.
  void killed.deleteSite({ site: { id: "shop" }, trashFiles: true });
  await expect.poll(() => fixture.trashed).toHaveLength(1);

  // Called on the other service, which has to find the unfinished deletion without any help from
  // the one that hangs.
  await service.recover();
  expect([listSites(), existsSync(site.longPath), existsSync(site.paths.runData)]).toEqual([[], false, false]);
  expect(maybeUpdate).toHaveBeenCalledTimes(1);
  // A new site may take the same id. The second recover must leave it alone, so the first has to
  // have settled the old deletion for good.
  fixture.addSite("shop");
  await service.recover();
  expect(listSites()).toEqual(["shop"]);
});

test("a site that a failure has kept whole is not deleted by the next start", async () => {
  const { longPath, paths } = addRunningSite("shop");
  // Makes the deletion fail before anything is lost. It has to be restored before recover and
  // listSites, which need the real list.
  const getSites = vi.spyOn(services.siteData, "getSites").mockImplementation(() => {
    throw new Error("The list of sites can't be read.");
  });
  await service.deleteSite({ site: { id: "shop" }, trashFiles: true });
  getSites.mockRestore();
  expect(fixture.errors).toEqual([expect.stringContaining("The list of sites can't be read.")]);
  await service.recover();
  const places = [longPath, findDataFolder({ paths } as Site)];
  expect([listSites(), places.map((place) => existsSync(place))]).toEqual([["shop"], [true, true]]);
});

test("without a trash, what can't be dumped keeps its site", async () => {
  const { paths } = addRunningSite("shop");
  dump.mockRejectedValue(new Error("A table is damaged."));
  fixture.trashItem = () => {
    throw new Error("There is no trash.");
  };
  // With neither a dump nor a place in the trash, the raw data is the only copy, so the site has
  // to stay despite trashFiles.
  await service.deleteSite({ site: { id: "shop" }, trashFiles: true });
  expect([listSites(), existsSync(findDataFolder({ paths } as Site))]).toEqual([["shop"], true]);
  expect(fixture.errors).toEqual(["Uh-oh! Unable to delete site. shop: There is no trash."]);
});

test("files that can't go to the trash are named, and the site goes all the same", async () => {
  const { longPath } = addRunningSite("shop");
  fixture.trashItem = () => {
    throw new Error("It is full.");
  };
  await service.deleteSite({ site: { id: "shop" }, trashFiles: true });
  // Counts attempts: the fixture also notes items whose trashing throws.
  expect(fixture.trashed).toHaveLength(4);
  expect(fixture.errors).toEqual([expect.stringMatching(`files are still in ${longPath}.\n\nIt is full.`)]);
  // Unlike the case without any dump, nothing of the database is lost here, so the site leaves the
  // registry while its folder stays.
  expect([listSites(), existsSync(longPath)]).toEqual([[], true]);
});

test("of a new site's folder that can't go, all stays, and it is named once", async () => {
  const site = addRunningSite("shop");
  fixture.trashItem = () => {
    throw new Error("It is full.");
  };
  // The second and third folder lie within the first. Once that can't go, they must not be tried
  // on their own, or the folder would be left half empty.
  await service.removeSite(site, [site.longPath, site.paths.app, site.paths.webRoot]);
  // A set, because the same folder may be tried more than once.
  expect(new Set(fixture.trashed)).toEqual(new Set([site.longPath]));
  expect(fixture.errors).toHaveLength(1);
});

// The paths are functions because the table is built before beforeEach has made a fixture.
test.each([
  ["the user's home folder", () => join(fixture.folder, "home"), "your home folder"],
  ["a folder above it", () => fixture.folder, "your home folder"],
  ["a folder that holds another site", () => join(fixture.folder, "sites"), 'the site "inner"'],
])("%s never goes to the trash", async (_, getPath, reason) => {
  // Lies in the folder "sites" of the fixture. The folder above the home folder holds it too, but
  // the home folder is looked for first and gives the reason.
  addRunningSite("inner");
  addRunningSite("outer", getPath());
  await service.deleteSite({ site: { id: "outer" }, trashFiles: true });
  expect(fixture.trashed).toEqual([]);
  expect(fixture.errors).toEqual([expect.stringContaining(reason)]);
  // The site itself is still deleted, only its files stay.
  expect(listSites()).toEqual(["inner"]);
});

// Joined to the folder with the data of all sites, these would lead to that folder itself, to the
// one above it, and to the data of "shop".
test.each(["", "..", "x/../shop"])("the id %j deletes nothing", async (id) => {
  const { paths } = addRunningSite("shop");
  // The empty id is left out of the registry, so it is tried as an unknown one.
  if (id) fixture.addSite(id, { domain: "other.local" });
  for (const trashFiles of [true, false]) await service.deleteSite({ site: { id }, trashFiles });
  expect([existsSync(paths.runData), fixture.trashed]).toEqual([true, []]);
});

test("the downloads of a deleted site are cancelled, and those of others go on", async () => {
  const cancelled = vi.fn<() => void>();
  fixture.messages.on("downloaderQueue.environment-extras.cancel", cancelled);
  addRunningSite("a");
  addRunningSite("b");
  // Only "b" has a queue of downloads, so deleting "a" first shows that the queue of another site
  // is not touched.
  DownloaderQueue.getInstance(fixture.services.httpGateway, "environment-extras", "b");
  await service.deleteSite({ site: { id: "a" }, trashFiles: true });
  expect(cancelled).not.toHaveBeenCalled();
  await service.deleteSite({ site: { id: "b" }, trashFiles: true });
  expect(cancelled).toHaveBeenCalledTimes(1);
});
