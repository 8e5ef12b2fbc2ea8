import { execFileSync } from "node:child_process";
import { readdirSync, readFileSync, rmSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type Registrations, filters, HooksMain } from "../../../shared/hooks/HooksMain.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { SiteFixture } from "../../sites/siteProvisioner/testing/SiteFixture.ts";
import type { Services } from "../../start/Services.ts";
import { ExportSiteService } from "./ExportSiteService.ts";

let fixture: SiteFixture;
let service: ExportSiteService;
let site: Site;
let place: string;
let programs: Record<string, string>;
let dump: () => Promise<void>;
const stages: string[] = [];
const notifications: unknown[][] = [];
let siteMessage: unknown;

beforeEach(() => {
  fixture = new SiteFixture();
  for (const list of [stages, notifications]) list.length = 0;
  programs = { mysqldump: "/mysqldump" };
  site = fixture.addSite("shop");
  fixture.running.add("shop");
  dump = async () => fixture.write({ [join(site.path, "app/sql/local.sql")]: "CREATE TABLE" });
  place = join(fixture.folder, "home", "exports");
  fixture.write({ [join(place, "shop.zip")]: "The last archive" });
  fixture.messages.on("revealInFinderNotification", (_event, ...notification) => notifications.push(notification));
  fixture.messages.on("updateSiteMessage", (_event, _siteId, message) => (siteMessage = message));
  fixture.messages.on("goToRoute", (_event, route: string) => fixture.news.push(route));
  const services = Object.create(fixture.services, {
    analyticsV2: {
      value: {
        trackEventWithStatus: (event: string, properties?: object) => (stage?: string) =>
          void stages.push(`${event} ${stage} ${JSON.stringify(properties)}`),
      },
    },
    siteDatabase: { value: { dump: () => dump() } },
    vuzererorServices: { value: { getSiteServiceByRole: () => ({ bin: programs }) } },
  }) as Services;
  service = new ExportSiteService(services);
});
afterEach(() => {
  vi.unstubAllEnvs();
  fixture.close();
});

const listArchive = (path: string) =>
  execFileSync("unzip", ["-Z1", path], { encoding: "utf8" }).trim().split("\n").toSorted();

test("a site becomes an archive, with its database as it is now, and its status is what it was", async () => {
  fixture.write({ [join(site.path, "index.php")]: "", [join(site.path, "old.zip")]: "" });
  await service.exportSite({ site, outputPath: "~/exports/shop", filter: "*.zip" });
  const path = join(place, "shop.zip");
  const content = ["app/", "app/public/", "app/sql/", "app/sql/local.sql", "index.php", "orvel-site.json"];
  expect(listArchive(path)).toEqual(content);
  expect(fixture.news).toEqual(["/main/site-info/shop", "shop exporting", "shop running"]);
  expect(siteMessage).toBeNull();
  expect(notifications).toEqual([["Successfully Exported shop", "Click to reveal .zip in its folder.", path, true]]);
  expect(stages).toEqual([
    'v2_site_export start {"exclusionPattern":"*.zip"}',
    'v2_site_export success {"exclusionPattern":"*.zip"}',
  ]);
});

test("people hear at once and at the end which linked files an archive lacks", async () => {
  symlinkSync(fixture.folder, join(site.paths.webRoot, "wp-content"));
  fixture.messages.on("showSiteBanner", (_event, { id }: { id: string }) => fixture.news.push(id));
  await service.exportSite({ site, outputPath: join(place, "shop.zip"), filter: "" });
  const [begin, end] = ["shop exporting", "shop running"];
  expect(fixture.news.slice(1)).toEqual(["linked-content", begin, end, "linked-content"]);
});

test("add-ons choose files too", async () => {
  const addonDir = join(fixture.folder, "addon");
  const main = join(addonDir, "main.cjs");
  const addon = { name: "picky", productName: "Picky", version: "1.0.0", addonDir, main };
  fixture.write({
    [join(addonDir, "package.json")]: JSON.stringify({ ...addon, main: "main.cjs" }),
    [main]: `module.exports = ({ hooks }) =>
      hooks.addFilter("exportSiteFileFilter", (isIncluded, file, path) => isIncluded && path !== "/secret.txt");`,
    [join(site.path, "secret.txt")]: "",
  });
  fixture.services.appState.setState({ enabledAddons: { picky: true }, loadedAddons: [addon] }, false);
  const earlier: Registrations = new Map(filters);
  HooksMain.addFilter("exportSiteFileFilter", (isIncluded) => isIncluded);
  await service.exportSite({ site, outputPath: join(place, "shop.zip"), filter: "" });
  filters.clear();
  for (const [name, registrations] of earlier) filters.set(name, registrations);
  expect(listArchive(join(place, "shop.zip"))).toEqual([
    "app/",
    "app/public/",
    "app/sql/",
    "app/sql/local.sql",
    "orvel-site.json",
  ]);
});

test.each([
  ["its files are gone", () => rmSync(site.path, { recursive: true }), {}, "no such file or directory"],
  ["no worker can be started", () => vi.stubEnv("TMPDIR", "/gone"), {}, "could not be started"],
  ["its database has no dump program", () => (programs = {}), {}, "Could not find mysqldump executable"],
  ["its database can't be dumped", () => (dump = () => Promise.reject(new Error("Out of tea"))), {}, "Out of tea"],
  ["the archive has no place", () => {}, { outputPath: "shop.zip" }, "can't be written"],
  [
    "it waits for what an earlier change took away",
    () => fixture.services.userData.set("unfinished-changes", { shop: { isDone: false } }),
    {},
    "still has to get back what it had",
  ],
  ["it has gone", () => fixture.services.siteData.deleteSite("shop"), {}, "no site with the id"],
])("when %s, the user learns it, and the last archive stays", async (_case, prepare, more, reason) => {
  dump = async () => {};
  prepare();
  await service.exportSite({ site, outputPath: join(place, "shop.zip"), filter: "", ...more });
  expect(fixture.errors).toEqual([
    expect.stringMatching(/^Error! There was an error exporting shop\.\n\n.*\n\nPlease check orvel-vuzereror\.log for/),
  ]);
  expect(fixture.errors[0]).toContain(reason);
  expect(readdirSync(place)).toEqual(["shop.zip"]);
  expect(readFileSync(join(place, "shop.zip"), "utf8")).toBe("The last archive");
  expect(fixture.news.at(-1)).toBe("/main/site-info/shop");
  expect(fixture.news.findLast((news) => news.startsWith("shop"))).not.toBe("shop exporting");
  expect([siteMessage ?? null, notifications, stages.at(-1)]).toEqual([null, [], expect.stringContaining("failure")]);
});

test("the half of an archive that a power failure leaves goes at the next start", async () => {
  const { userData } = fixture.services;
  const store = vi.spyOn(userData, "set");
  await service.exportSite({ site, outputPath: join(place, "shop.zip"), filter: "" });
  const [name, note] = store.mock.calls.find(([record]) => String(record) === "unfinished-archives")!;
  store.mockRestore();
  expect(userData.get("unfinished-archives")).toBeUndefined();

  const { shop: folder } = note as { shop: string };
  fixture.write({ [join(folder, "shop.zip")]: "Half" });
  expect(readdirSync(place)).toHaveLength(2);
  userData.set(String(name), note);
  await service.recover();
  expect([userData.get("unfinished-archives"), readdirSync(place)]).toEqual([undefined, ["shop.zip"]]);
});

test("without a site there is nothing to export", async () => {
  const request = { outputPath: "/shop.zip", filter: "" } as Parameters<typeof service.exportSite>[0];
  await expect(service.exportSite(request)).rejects.toThrow("Site not provided for export.");
});
