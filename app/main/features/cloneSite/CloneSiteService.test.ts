import { existsSync, mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { HooksMain } from "../../../shared/hooks/HooksMain.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import { UnfinishedSites } from "../../sites/newSites/UnfinishedSites.ts";
import { DeleteSiteService } from "../../sites/removal/DeleteSiteService.ts";
import type { Services } from "../../start/Services.ts";
import { SiteFixture } from "../../sites/siteProvisioner/testing/SiteFixture.ts";
import { type SiteChange, SiteChanges } from "../../sites/undo/SiteChanges.ts";
import { CloneSiteService } from "./CloneSiteService.ts";

let fixture: SiteFixture;
let services: Services;
let service: CloneSiteService;
let source: Site;
const stages: string[] = [];
/** The step that fails, and what all steps have done. */
let failingStep: string | undefined;
const steps: string[] = [];
/** What the copy's database has. */
let tables: string;

beforeEach(() => {
  fixture = new SiteFixture();
  failingStep = undefined;
  tables = "wp_options";
  steps.length = stages.length = 0;
  const step = (name: string) => async (_site?: Site, file?: string) => {
    steps.push(name);
    if (name === "dump") writeFileSync(file!, "");
    if (name === failingStep) throw new Error(`No ${name}.`);
  };
  const trackEventWithStatus = (event: string) => (stage: string) => void stages.push(`${event} ${stage}`);
  services = Object.create(fixture.services, {
    analyticsV2: { value: { trackEventWithStatus } },
    siteProvisioner: { value: { startNewSite: step("start") } },
    siteDatabase: { value: { dumpServer: step("dump"), runQuery: async () => tables } },
    importSQLFile: { value: step("import") },
    changeSiteDomain: { value: { changeSiteDomainToHost: step("addresses") } },
    deleteSite: { value: new DeleteSiteService(fixture.services) },
  }) as Services;
  Object.defineProperty(services, "unfinishedSites", { value: new UnfinishedSites(services) });
  service = new CloneSiteService(services);
  source = fixture.addSite("bakery");
  fixture.running.add(source.id);
  fixture.write({ [join(source.longPath, "app/public/index.php")]: "" });
});
afterEach(() => fixture.close());

const clone = (newSiteName: string) => service.cloneSite({ site: source, newSiteName });
const getSites = () => Object.values(fixture.services.siteData.getSites());

test("copies get domains and folders of their own, each with the first free number", async () => {
  fixture.addSite("a", { domain: "My-Shop-2.local" });
  fixture.addSite("b", { domain: "www.my-shop-2-1.local" });
  // Left behind by a site that was deleted without its files.
  mkdirSync(join(fixture.folder, "home", "Orvel Sites", "anns"), { recursive: true });
  const names = ["My Shop 2", `"Ann's" $()`, "anns", "東京"];
  const copies = await Promise.all(names.map(clone));
  expect(copies.map(({ name, domain, path }) => [name, domain, path])).toEqual([
    ["My Shop 2", "my-shop-2-2.local", join("~", "Orvel Sites", "my-shop-2")],
    [`"Ann's" $()`, "anns.local", join("~", "Orvel Sites", "anns-1")],
    ["anns", "anns-1.local", join("~", "Orvel Sites", "anns-2")],
    ["東京", "site.local", join("~", "Orvel Sites", "site")],
  ]);
});

test("a copy without a name is refused before anything happens", async () => {
  await expect(clone(" ")).rejects.toThrow("has no name");
  expect(fixture.errors).toEqual([expect.stringContaining("Uh-oh! Unable to clone site. Error: ")]);
  expect([getSites().length, fixture.news, steps]).toEqual([1, [], []]);
});

test.each([
  ["fresh", { remoteBackups: { other: 1 } }],
  ["share", { orvelBackupRepoID: "repo", remoteBackups: { other: 1, resticRepoId: "restic" } }],
])("with a %s history of backups a copy has what is its own", async (backupHistory, backups) => {
  const { siteData, userData } = fixture.services;
  userData.set("settings-new-site-defaults", { backupHistory });
  const kept = { multiSiteDomains: ["http://bakery.local"], xdebugEnabled: true };
  const record = { ...kept, orvelBackupRepoID: "repo", remoteBackups: { other: 1, resticRepoId: "restic" } };
  const services = { php: { version: "8.2.37", ports: { cgi: [10_000] } } };
  siteData.updateSite(source.id, {
    ...record,
    liveLinkSettings: { basicAuthUsername: "guest", basicAuthPassword: "bread" },
    services,
  });
  HooksMain.addFilter("updateCloneSiteMetadata", (copy) => {
    copy.workspace = "changed";
    return {} as SiteJSON;
  });
  const { id, services: ownServices, ...copy } = (await clone("Copy")).toJSON();
  expect(copy).toEqual({
    ...kept,
    ...backups,
    name: "Copy",
    domain: "copy.local",
    path: join("~", "Orvel Sites", "copy"),
    ports: {},
    workspace: "changed",
  });
  expect([id === source.id, ownServices.php!.ports]).toEqual([false, undefined]);
  expect(siteData.getSite(source.id)).toMatchObject({ ...record, services });
});

test.each(["dump", "start", "import", "addresses"])(
  "when the step %s fails, the copy goes and its source stays as it is",
  async (name) => {
    failingStep = name;
    await expect(clone("Copy")).rejects.toThrow(`No ${name}.`);
    expect(getSites()).toEqual([source]);
    expect(existsSync(join(fixture.folder, "home", "Orvel Sites", "copy"))).toBe(false);
    expect(readdirSync(join(fixture.folder, "data", "run"))).toEqual([]);
    expect([fixture.running.has(source.id), existsSync(join(source.paths.webRoot, "index.php"))]).toEqual([true, true]);
    // In the trash it would still fill the disk.
    expect(fixture.trashed).toEqual([]);
    const text = `Error: No ${name}.\n\nWhat was copied has been deleted again.`;
    expect(fixture.errors).toEqual([`Uh-oh! Unable to clone site. ${text}`]);
    expect(stages).toEqual(["v2_site_clone start", "v2_site_clone failure"]);
    expect(fixture.services.userData.get("unfinished-sites")).toBeUndefined();
  },
);

test("a site that waits for what an earlier change took away can't be copied", async () => {
  services.userData.set("unfinished-changes", { [source.id]: { isDone: false } });
  await expect(clone("Copy")).rejects.toThrow("still has to get back what it had");
  expect(getSites()).toEqual([source]);
});

test("a site that gets other content while it is copied has to be copied again", async () => {
  const changes = new SiteChanges(fixture.services);
  Object.defineProperty(services, "siteChanges", { value: changes });
  let restore: Promise<void> | undefined;
  vi.spyOn(services.siteDatabase, "dumpServer").mockImplementationOnce(async (_site, file) => {
    writeFileSync(file, "");
    const { webRoot } = source.paths;
    const change: SiteChange = { title: "", replaces: [webRoot], oldFiles: "delete" };
    const task = async () => mkdirSync(webRoot);
    restore = services.siteQueue.runOutside(() => changes.run(source, change, task));
  });
  await expect(clone("Copy")).rejects.toThrow('"bakery" got other content');
  await restore;
  expect(getSites()).toEqual([source]);
  await clone("Copy");
});

test("a site whose WordPress is not installed yet can be copied", async () => {
  tables = "";
  await clone("Copy");
  // The dump and the start happen at the same time.
  expect(steps.toSorted()).toEqual(["dump", "import", "start"]);
});

test("what the application's end cuts short goes at its next start", async () => {
  failingStep = "import";
  globalThis.quitFlags.willQuitApp = true;
  await expect(clone("Copy")).rejects.toThrow("No import.");
  expect([getSites().length, fixture.errors]).toEqual([2, []]);
  globalThis.quitFlags.willQuitApp = false;
  await new UnfinishedSites(services).recover();
  expect(getSites()).toEqual([source]);
  expect(fixture.trashed).toEqual([join(fixture.folder, "home", "Orvel Sites", "copy")]);
});
