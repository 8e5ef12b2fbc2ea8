import { existsSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { HooksMain } from "../../shared/hooks/HooksMain.ts";
import type { Site } from "../../shared/models/Site.ts";
import { DownloaderQueue } from "../downloads/DownloaderQueue.ts";
import type { HostsFileService } from "../hostsFile/HostsFileService.ts";
import type { Services } from "../serviceContainer/Services.ts";
import { SiteWorkshop } from "../siteProvisioner/testing/SiteWorkshop.ts";
import { findEntryScripts } from "../siteShell/findEntryScripts.ts";
import { DeleteSiteService } from "./DeleteSiteService.ts";

let workshop: SiteWorkshop;
let service: DeleteSiteService;
const maybeUpdate = vi.fn<typeof HostsFileService.maybeUpdate>().mockResolvedValue(undefined);
const track = vi.fn<(status?: string) => void>();
const dump = vi.fn<(site: Site) => Promise<string>>();

beforeEach(() => {
  vi.clearAllMocks();
  workshop = new SiteWorkshop();
  const services = Object.create(workshop.services, { siteDatabase: { value: { dump } } }) as Services;
  service = new DeleteSiteService(services, { trackEventWithStatus: () => track }, { maybeUpdate });
});
afterEach(() => workshop.close());

/** With files, data of its servers, and servers that run. */
function addRunningSite(id: string, path?: string): Site {
  const site = workshop.addSite(id, path ? { path } : {});
  workshop.write({ [join(site.longPath, "app", "index.php")]: "", [join(site.paths.runData, "mysql", "data")]: "" });
  workshop.running.add(id);
  return site;
}

const listSites = () => Object.keys(workshop.services.siteData.getSites());

test("several sites go at the same time, and the hosts file is asked for once", async () => {
  const sites = [addRunningSite("a"), addRunningSite("b")];
  addRunningSite("c");
  const scripts = ["a", "b", "c"].map((id) => findEntryScripts(id).posix);
  workshop.write(Object.fromEntries(scripts.map((path) => [path, ""])));
  workshop.services.sitesOrganization.getSiteGroups();
  const deleted: string[] = [];
  HooksMain.addAction("siteDeleted", (id) => deleted.push(id));
  await service.deleteSites({ siteIds: ["a", "gone", "b"], trashFiles: true });

  expect(listSites()).toEqual(["c"]);
  expect(workshop.services.sitesOrganization.getSiteGroupById("default").siteIds).toEqual(["c"]);
  expect(workshop.trashed.toSorted()).toEqual(sites.map(({ longPath }) => longPath));
  expect(sites.map(({ paths }) => existsSync(paths.runData))).toEqual([false, false]);
  expect(scripts.map((path) => existsSync(path))).toEqual([false, false, true]);
  expect([...workshop.running]).toEqual(["c"]);
  expect(deleted.toSorted()).toEqual(["a", "b"]);
  expect(maybeUpdate).toHaveBeenCalledTimes(1);
  expect(workshop.errors).toEqual([]);
  expect(dump).not.toHaveBeenCalled();
});

test("where the files stay the last content goes among them, or else everything stays", async () => {
  const { longPath, paths } = addRunningSite("shop");
  dump.mockRejectedValueOnce(new Error("No space left."));
  await service.deleteSite({ site: { id: "shop" }, trashFiles: false });
  expect([existsSync(paths.runData), workshop.running.has("shop")]).toEqual([true, true]);
  expect(workshop.news).toEqual(["shop deleting", "shop deleting", "shop running"]);
  expect(workshop.errors).toEqual(["Uh-oh! Unable to delete site. shop: No space left."]);

  await service.deleteSite({ site: { id: "shop" }, trashFiles: false });
  expect([existsSync(paths.runData), existsSync(longPath), listSites()]).toEqual([false, true, []]);

  const halted = addRunningSite("halted");
  workshop.running.clear();
  await service.deleteSite({ site: { id: "halted" }, trashFiles: false });
  expect(dump).toHaveBeenCalledTimes(2);
  expect([workshop.trashed, listSites()]).toEqual([[halted.paths.runData], []]);
});

test("files that can't go to the trash are named, and the site goes all the same", async () => {
  const { longPath } = addRunningSite("shop");
  workshop.trashItem = () => {
    throw new Error("It is full.");
  };
  await service.deleteSite({ site: { id: "shop" }, trashFiles: true });
  expect(workshop.trashed).toHaveLength(4);
  expect(workshop.errors).toEqual([expect.stringMatching(`files are still in ${longPath}.\n\nIt is full.`)]);
  expect([listSites(), existsSync(longPath)]).toEqual([[], true]);
});

test.each([
  ["the user's home folder", () => join(workshop.folder, "home"), "your home folder"],
  ["a folder above it", () => workshop.folder, "your home folder"],
  ["a folder that holds another site", () => join(workshop.folder, "sites"), 'the site "inner"'],
])("%s never goes to the trash", async (_, getPath, reason) => {
  addRunningSite("inner");
  addRunningSite("outer", getPath());
  await service.deleteSite({ site: { id: "outer" }, trashFiles: true });
  expect(workshop.trashed).toEqual([]);
  expect(workshop.errors).toEqual([expect.stringContaining(reason)]);
  expect(listSites()).toEqual(["inner"]);
});

test.each(["", "..", "x/../shop"])("the id %j deletes nothing", async (id) => {
  const { paths } = addRunningSite("shop");
  if (id) workshop.addSite(id, { domain: "other.local" });
  for (const trashFiles of [true, false]) await service.deleteSite({ site: { id }, trashFiles });
  expect([existsSync(paths.runData), workshop.trashed]).toEqual([true, []]);
});

test("the downloads of a deleted site are cancelled, and those of others go on", async () => {
  const cancelled = vi.fn<() => void>();
  workshop.messages.on("downloaderQueue.environment-extras.cancel", cancelled);
  addRunningSite("a");
  addRunningSite("b");
  DownloaderQueue.getInstance(workshop.services.httpGateway, "environment-extras", "b");
  await service.deleteSite({ site: { id: "a" }, trashFiles: true });
  expect(cancelled).not.toHaveBeenCalled();
  await service.deleteSite({ site: { id: "b" }, trashFiles: true });
  expect(cancelled).toHaveBeenCalledTimes(1);
});
