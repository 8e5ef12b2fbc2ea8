import { existsSync, mkdirSync, readdirSync, renameSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Site } from "../../../shared/models/Site.ts";
import type { Services } from "../../start/Services.ts";
import { DeleteSiteService } from "../removal/DeleteSiteService.ts";
import { SiteProvisionerService } from "../siteProvisioner/SiteProvisionerService.ts";
import { SiteFixture } from "../siteProvisioner/testing/SiteFixture.ts";
import { makeSite, type NewSite } from "./makeSite.ts";
import { UnfinishedSites } from "./UnfinishedSites.ts";

let fixture: SiteFixture;
let services: Services;
let folder: string;

beforeEach(() => {
  fixture = new SiteFixture();
  folder = join(fixture.folder, "sites", "shop");
  services = Object.create(fixture.services, {
    deleteSite: { value: new DeleteSiteService(fixture.services) },
  }) as Services;
  Object.defineProperty(services, "unfinishedSites", { value: new UnfinishedSites(services) });
});
afterEach(() => fixture.close());

const make = (more: Partial<NewSite> = {}) =>
  makeSite(services, {
    createRecord: (id) => new Site({ id, name: "Shop", domain: "shop.local", path: folder, services: {} }),
    fill: async () => fixture.write({ [join(folder, "index.php")]: "" }),
    ...more,
  });

/** All that anybody could find of the site. */
const listRemains = () => [
  Object.keys(services.siteData.getSites()),
  existsSync(folder),
  services.userData.get("unfinished-sites", {}),
];

const nothing = [[], false, {}];

/** As the next start of the application does. */
async function startAgain(): Promise<void> {
  globalThis.quitFlags.willQuitApp = false;
  await new UnfinishedSites(services).recover();
}

test.each([
  ["put into its group", () => vi.spyOn(services.sitesOrganization, "moveSitesToGroup")],
  ["declared whole", () => vi.spyOn(services.unfinishedSites, "forget")],
])("a site that can't be %s, since the disk is full, leaves nothing", async (_step, spy) => {
  spy().mockImplementationOnce(() => {
    throw new Error("ENOSPC");
  });
  await expect(make()).rejects.toThrow("ENOSPC");
  expect(listRemains()).toEqual(nothing);
});

test.each([
  ["a full disk gets room again, apart from the logs", "ENOSPC", false, ["shop/logs/php/error.log"]],
  ["so does one with people's own files in the folder", "ENOSPC", true, ["logs/php/error.log"]],
  ["otherwise all of it is in the trash", "No answer", false, ["shop/logs/php/error.log", "shop/app/public/index.php"]],
])("when a new site fails, %s", async (_outcome, reason, wasThere, trashed) => {
  if (wasThere) fixture.write({ [join(folder, "diary.txt")]: "Mine" });
  const trash = join(fixture.folder, "trash");
  mkdirSync(trash);
  fixture.trashItem = (path) => renameSync(path, join(trash, basename(path)));
  const fill = async ({ paths }: Site) => {
    fixture.write({ [join(paths.webRoot, "index.php")]: "", [join(paths.logs, "php/error.log")]: "No space left" });
    throw new Error(reason);
  };
  await expect(make({ fill })).rejects.toThrow(reason);
  const listFiles = (place: string) =>
    existsSync(place) && readdirSync(place, { recursive: true, encoding: "utf8" }).filter((path) => path.includes("."));
  expect(listFiles(trash)).toEqual(expect.arrayContaining(trashed));
  expect(listFiles(trash)).toHaveLength(trashed.length);
  expect(listFiles(folder)).toEqual(wasThere && ["diary.txt"]);
});

test("a site whose servers are coming up when the application quits goes at the next start, with its files", async () => {
  const siteProvisioner = new SiteProvisionerService(services);
  services.vuzererorServices.maybeDownload = async () => {
    globalThis.quitFlags.willQuitApp = true;
    throw new Error("The application is quitting.");
  };
  const fill = async (site: Site) => {
    fixture.write({ [join(folder, "index.php")]: "" });
    await siteProvisioner.startNewSite(site, []);
  };
  await expect(make({ fill, isCopy: true })).rejects.toThrow("quitting");
  await startAgain();
  expect(listRemains()).toEqual(nothing);
});

test("a site that can't be removed again is not shown as being made, and goes at the next start", async () => {
  const fill = () => Promise.reject(new Error("Out of flour."));
  vi.spyOn(services.deleteSite, "removeSite").mockRejectedValueOnce(new Error("It is in use."));
  await expect(make({ fill })).rejects.toThrow("Out of flour.");
  expect(fixture.news.map((news) => news.split(" ")[1])).toEqual(["adding", "halted"]);
  await startAgain();
  expect(listRemains()).toEqual(nothing);
});

test.each([
  ["has yet to be made", () => mkdirSync(dirname(folder)), /removed again\.$/],
  ["is away with its drive", () => {}, /Its folder is missing: .* the files are still there\.$/],
])("if the folder of an unfinished site %s, nobody reads that it is in the trash", async (_where, prepare, text) => {
  prepare();
  const fill = async () => {
    globalThis.quitFlags.willQuitApp = true;
    throw new Error("The application is quitting.");
  };
  await expect(make({ fill })).rejects.toThrow("quitting");
  await startAgain();
  expect(fixture.errors).toEqual([expect.stringMatching(text)]);
});
