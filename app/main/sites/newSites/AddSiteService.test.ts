import { existsSync, mkdirSync, readdirSync, symlinkSync } from "node:fs";
import { join, relative, resolve } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { HostId } from "../../../shared/constants/siteRecords.ts";
import { HooksMain } from "../../../shared/hooks/HooksMain.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { NewSiteInfo } from "../../../shared/types/AddSiteRequest.ts";
import { DeleteSiteService } from "../removal/DeleteSiteService.ts";
import type { Services } from "../../start/Services.ts";
import { SiteFixture } from "../siteProvisioner/testing/SiteFixture.ts";
import { AddSiteService } from "./AddSiteService.ts";
import { UnfinishedSites } from "./UnfinishedSites.ts";

let fixture: SiteFixture;
let service: AddSiteService;
let unfinishedSites: UnfinishedSites;
const startNewSite = vi.fn<(site: Site) => Promise<void>>();
const recorded: string[] = [];
const record = (event: string, properties?: object) => (status?: string) => {
  recorded.push([event, status, JSON.stringify(properties)].filter(Boolean).join(" "));
};

beforeEach(() => {
  startNewSite.mockReset().mockResolvedValue(undefined);
  recorded.length = 0;
  fixture = new SiteFixture();
  service = createService();
});
afterEach(() => fixture.close());

/** As each start of the application does. */
function createService(): AddSiteService {
  const siteProvisioner = { startNewSite, finalizeNewSite: async () => {} };
  const analyticsV2 = {
    trackEvent: (event: string, properties: object) => record(event, properties)(),
    trackEventWithStatus: record,
  };
  const services = Object.create(fixture.services, {
    analyticsV2: { value: analyticsV2 },
    siteProvisioner: { value: siteProvisioner },
    deleteSite: { value: new DeleteSiteService(fixture.services) },
    wpCli: { value: { isInstalled: async () => false } },
  }) as Services;
  unfinishedSites = new UnfinishedSites(services);
  Object.defineProperty(services, "unfinishedSites", { value: unfinishedSites });
  return new AddSiteService(services);
}

function request(newSiteInfo: Partial<NewSiteInfo>, more: object = {}) {
  const { siteName = "Shop", siteDomain = "shop.local", sitePath = "~/Sites/shop" } = newSiteInfo;
  return {
    newSiteInfo: { ...newSiteInfo, siteName, siteDomain, sitePath },
    wpCredentials: { adminUsername: "ann", adminPassword: "bread", adminEmail: "ann@example.test" },
    installWP: false,
    ...more,
  };
}

const listSites = () => Object.values(fixture.services.siteData.getSites());

test.each([
  [{ siteName: "BAKERY" }, 'A site named "BAKERY" already exists.'],
  [{ siteDomain: "Bakery.local" }, 'The domain "Bakery.local" is already used by another site.'],
  [{ siteDomain: "bread;.local" }, "can't be the domain of a site"],
  [{ sitePath: "~/Sites/bakery/" }, 'The path "~/Sites/bakery/" is already used by another site.'],
  [{ sitePath: "Sites/shop" }, `"Sites/shop" can't be the folder of a site.`],
  [{ siteName: "Shop\u0007" }, "The name of a site can't hold"],
  [{ sitePath: "~/Sites/shop\nport=1" }, "The path of a site can't hold"],
  [{ sitePath: "/" }, `"/" can't be the folder of a site.`],
  [{ sitePath: "~/" }, 'The path "~/" holds your home folder.'],
  [{ sitePath: "~/.." }, 'The path "~/.." holds your home folder.'],
  [{ sitePath: "~/Sites" }, 'The path "~/Sites" holds the site "bakery".'],
  [{ sitePath: "~/../data/run" }, "holds data of Orvel itself"],
  [{ sitePath: "~/Sites/bakery/app/public/shop" }, 'lies in the site "bakery"'],
  [{ sitePath: "~/link/bakery/shop" }, 'lies in the site "bakery"'],
])("%j is refused before anything happens", async (newSiteInfo, message) => {
  fixture.addSite("bakery", { path: "~/Sites/bakery" });
  const home = join(fixture.folder, "home");
  mkdirSync(join(home, "Sites", "bakery"), { recursive: true });
  symlinkSync(join(home, "Sites"), join(home, "link"));
  await expect(service.addSite(request(newSiteInfo))).rejects.toThrow(message);
  expect(listSites()).toHaveLength(1);
  expect(fixture.news).toEqual([]);
});

test.each([
  [{ goToSite: true }, 1],
  [{}, 0],
])("asked with %j, the main window opens the new site's page %i times", async (more, count) => {
  const goToRoute = vi.fn();
  fixture.messages.on("goToRoute", goToRoute);
  await service.addSite(request({}, more));
  expect(goToRoute).toHaveBeenCalledTimes(count);
});

test("a record without a folder, as people write them into the file, stands in nobody's way", async () => {
  fixture.services.userData.set("sites", { gap: { id: "gap", name: "Gap" } });
  // An empty path would lead to the folder in which the application runs.
  await service.addSite(request({ sitePath: resolve("shop") }));
  expect(listSites().map(({ name }) => name)).toEqual(["Gap", "Shop"]);
});

test.each(["", "Иван", "x".repeat(61)])("WordPress is not given the administrator %j", async (adminUsername) => {
  const wpCredentials = { adminUsername, adminPassword: "bread", adminEmail: "ann@example.test" };
  const message = "WordPress can't have an administrator named";
  await expect(service.addSite(request({}, { wpCredentials, installWP: true }))).rejects.toThrow(message);
  expect(listSites()).toEqual([]);
});

test("what the application's end cuts short goes at its next start, and nothing else does", async () => {
  const folder = join(fixture.folder, "home", "project");
  // With a configuration that is not the user's, no second WordPress would be installed there.
  fixture.write({ [join(folder, "app", "public", "index.php")]: "" });
  startNewSite.mockImplementationOnce(async ({ paths }) => {
    fixture.write({ [join(paths.webRoot, "wp-config.php")]: "", [join(paths.logs, "nginx", "error.log")]: "" });
    globalThis.quitFlags.willQuitApp = true;
    throw new Error("The application is quitting.");
  });
  await expect(service.addSite(request({ sitePath: folder }))).rejects.toThrow("quitting");

  globalThis.quitFlags.willQuitApp = false;
  service = createService();
  await unfinishedSites.recover();
  expect(listSites()).toEqual([]);
  expect(readdirSync(folder, { recursive: true })).toEqual(["app", "app/public", "app/public/index.php"]);
  expect(fixture.errors).toEqual([expect.stringContaining('The site "Shop" was not finished')]);

  await service.addSite(request({ sitePath: folder }));
  createService();
  await unfinishedSites.recover();
  expect(listSites()).toHaveLength(1);
});

test("a new site is noted as unfinished before anyone sees it", async () => {
  const notes: unknown[] = [];
  vi.spyOn(fixture.services.siteData, "addSite").mockImplementationOnce((id) => {
    notes.push(Object.keys(fixture.services.userData.get("unfinished-sites", {})).includes(id));
    throw new Error("Disk full.");
  });
  await expect(service.addSite(request({}))).rejects.toThrow("Disk full.");
  expect([notes, fixture.services.userData.get("unfinished-sites")]).toEqual([[true], undefined]);
});

test("a site that is whole in spite of the application's end stays", async () => {
  startNewSite.mockImplementationOnce(async () => {
    globalThis.quitFlags.willQuitApp = true;
  });
  await service.addSite(request({}));
  createService();
  await unfinishedSites.recover();
  expect([listSites().length, fixture.errors]).toEqual([1, []]);
});

test("sites are made one after the other, each tested at its turn, and a failure holds up none", async () => {
  const running: string[] = [];
  startNewSite.mockImplementation(async ({ name }) => {
    running.push(`${name} begins`);
    await new Promise((resolve) => setTimeout(resolve, 20));
    running.push(`${name} ends`);
    if (name === "First") throw new Error("It does not start.");
  });
  const add = (siteName: string) =>
    service.addSite(request({ siteName, siteDomain: `${siteName}.local`, sitePath: `~/${siteName}` }));
  const results = await Promise.allSettled(["First", "Second", "second", "Third"].map(add));
  expect(results.map(({ status }) => status)).toEqual(["rejected", "fulfilled", "rejected", "fulfilled"]);
  expect(running).toEqual(["First", "Second", "Third"].flatMap((name) => [`${name} begins`, `${name} ends`]));
});

test("a site for a pull knows its counterpart, and none is left over that doesn't run", async () => {
  const connection = { hostId: HostId.VEL, remoteSiteId: "3" };
  const { newSiteInfo } = request({});
  startNewSite.mockRejectedValueOnce(new Error("It does not start."));
  await expect(service.addSiteForPull(newSiteInfo, connection)).rejects.toThrow("does not start");
  expect(listSites()).toEqual([]);
  const results = await Promise.allSettled([1, 2].map(() => service.addSiteForPull(newSiteInfo, connection)));
  expect(results.map(({ status }) => status)).toEqual(["fulfilled", "rejected"]);
  expect(listSites()).toMatchObject([{ name: "Shop", hostConnections: [connection] }]);
  expect(fixture.news.at(-1)).toBe(`${listSites()[0]!.id} running`);
});

test.each([
  ["nothing", [], []],
  ["files of an earlier site", ["app/sql/local.sql", "conf/php/php.ini.hbs", "logs/php/error.log"], []],
  ["files of its own", ["app/public/index.php", "readme.md"], []],
  ["nothing, and people add to it,", [], ["app/public/photo.jpg"]],
  ["nothing, and people add notes,", [], ["notes.txt"]],
])("of a site that is taken back after its pull, a folder with %s keeps just that", async (_, before, since) => {
  const folder = join(fixture.folder, "home", "project");
  const write = (names: string[]) =>
    fixture.write(Object.fromEntries(names.map((name) => [join(folder, name), "mine"])));
  write(before);
  startNewSite.mockImplementationOnce(async ({ paths }) => {
    const ownFiles = [join(paths.confTemplates, "nginx", "site.conf.hbs"), join(paths.logs, "nginx", "error.log")];
    fixture.write(Object.fromEntries([...ownFiles, join(paths.app, ".envrc")].map((path) => [path, ""])));
    mkdirSync(paths.webRoot, { recursive: true });
  });
  const site = await service.addSiteForPull(request({ sitePath: folder }).newSiteInfo, { hostId: HostId.TARNWELL });
  write(since);
  await service.removeSiteForPull(site);
  expect(listSites()).toEqual([]);
  const left = existsSync(folder) ? readdirSync(folder, { recursive: true, withFileTypes: true }) : [];
  const files = left.filter((item) => item.isFile()).map((item) => relative(folder, join(item.parentPath, item.name)));
  expect(files.toSorted()).toEqual([...before, ...since]);
});

test("a site without WordPress says so at each start, unless it has been stopped at once", async () => {
  fixture.addSite("old");
  fixture.services.userData.set("unfinished-wordpress", { old: true });
  service.listen();
  const start = async () => {
    fixture.messages.emit("siteStarted", { id: "old" });
    await fixture.services.siteQueue.run("old", async () => {});
    return fixture.news;
  };
  expect(await start()).toEqual([]);
  fixture.running.add("old");
  expect(await start()).toEqual(["old wordpress_install_error"]);
});

test("add-ons change the new site's record, and only the usual screens are counted", async () => {
  HooksMain.addFilter("modifyAddSiteObjectBeforeCreation", (site, info) => {
    const { customOptions } = info;
    site.customOptions = customOptions;
    return customOptions ? ({ name: "ignored" } as Site) : site;
  });
  const source = "create-site/new-site";
  const site = await service.addSite(request({ customOptions: { plan: "free" } }, { operationMeta: { source } }));
  expect(listSites()).toMatchObject([{ id: site.id, name: "Shop", customOptions: { plan: "free" } }]);
  expect(fixture.news).toEqual([`${site.id} adding`, `${site.id} running`]);
  expect(recorded.map((event) => event.split(" {")[0])).toEqual([
    "v2_site_new_added start",
    "v2_site_new_start_flow",
    "v2_site_new_added success",
  ]);
  expect(recorded[0]).toContain('"webServerName":"nginx","webServerVersion":"1.26.1"');

  recorded.length = 0;
  await service.addSite(request({ siteName: "B", siteDomain: "b.local", sitePath: "~/b" }));
  expect(recorded).toEqual(['v2_site_new_start_flow {"flow":"new site"}']);
});
