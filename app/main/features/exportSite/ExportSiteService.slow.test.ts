import { readFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { SiteFixture } from "../../sites/siteProvisioner/testing/SiteFixture.ts";
import type { Services } from "../../platform/serviceContainer/Services.ts";
import { ExportSiteService } from "./ExportSiteService.ts";

let fixture: SiteFixture;
let service: ExportSiteService;
let programs: Record<string, string>;
const stages: string[] = [];
const notifications: unknown[][] = [];
let siteMessage: unknown;

beforeEach(() => {
  fixture = new SiteFixture();
  for (const list of [stages, notifications]) list.length = 0;
  programs = { mysqldump: "/mysqldump" };
  // Writes its job into the archive, and exits with the code that the filter holds.
  const workerPath = join(fixture.folder, "worker.mjs");
  fixture.write({
    [join(fixture.folder, "home", "notes")]: "",
    [workerPath]: `import { writeFileSync } from "node:fs";
      process.once("message", (job) => {
        writeFileSync(job.outputPath, JSON.stringify(job));
        process.send({ siteID: job.site.id, siteMessage: "Compressing files" }, () => process.exit(Number(job.filter)));
      });`,
  });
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
    vuzererorServices: { value: { getSiteServiceByRole: () => ({ bin: programs, configPath: "/config" }) } },
  }) as Services;
  service = new ExportSiteService(services, workerPath);
});
afterEach(() => {
  vi.unstubAllEnvs();
  fixture.close();
});

test("a site becomes an archive, and its status is what it was", async () => {
  const site = fixture.addSite("shop");
  await service.exportSite({ site, outputPath: "~/My shop", filter: "0" });
  const outputPath = join(fixture.folder, "home", "My shop.zip");
  expect(JSON.parse(readFileSync(outputPath, "utf8"))).toEqual({
    filter: "0",
    site: site.toJSON(),
    outputPath,
    mysqlDumpPath: "/mysqldump",
    dbConfigPath: "/config",
  });
  expect(fixture.news).toEqual(["/main/site-info/shop", "shop exporting", "shop halted"]);
  expect(siteMessage).toBeNull();
  expect(notifications).toEqual([["Successfully Exported shop", "Click to reveal .zip in Finder.", outputPath, true]]);
  expect(stages).toEqual([
    'v2_site_export start {"exclusionPattern":"0"}',
    'v2_site_export success {"exclusionPattern":"0"}',
  ]);
});

test.each([
  ["its worker fails", () => {}, { filter: "1" }],
  ["no worker can be started", () => vi.stubEnv("TMPDIR", "/gone"), {}],
  ["its database can't be dumped", () => (programs = {}), {}],
  ["the archive has no place", () => {}, { outputPath: "shop.zip" }],
  ["it has gone", () => fixture.services.siteData.deleteSite("shop"), {}],
])("the user learns that a site was not exported when %s", async (_case, prepare, more) => {
  const site = fixture.addSite("shop");
  prepare();
  await service.exportSite({ site, outputPath: join(fixture.folder, "shop.zip"), filter: "0", ...more });
  const message = "There was an error exporting shop.\n\nPlease check orvel-vuzereror.log for more information.";
  expect(fixture.errors).toEqual([`Error! ${message}`]);
  expect(fixture.news.at(-1)).toBe("/main/site-info/shop");
  expect(fixture.news.findLast((news) => news.startsWith("shop"))).not.toBe("shop exporting");
  expect([siteMessage ?? null, notifications, stages.at(-1)]).toEqual([null, [], expect.stringContaining("failure")]);
});

test("without a site there is nothing to export", async () => {
  const request = { outputPath: "/shop.zip", filter: "" } as Parameters<typeof service.exportSite>[0];
  await expect(service.exportSite(request)).rejects.toThrow("Site not provided for export.");
});
