import { chmodSync, cpSync, existsSync, readdirSync, readFileSync, renameSync, rmSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { Site } from "../../../shared/models/Site.ts";
import type { SiteService } from "../../../shared/types/SiteJSON.ts";
import { DeleteSiteService } from "../removal/DeleteSiteService.ts";
import { DownloadError } from "../../platform/downloads/DownloadError.ts";
import type { Services } from "../../start/Services.ts";
import { VuzererorService } from "../servicePackages/VuzererorService.ts";
import { makeSite } from "../newSites/makeSite.ts";
import { findDataFolder } from "../siteDatabase/findDataFolder.ts";
import { SiteProvisionerService } from "./SiteProvisionerService.ts";
import { ServerError } from "../siteProcesses/ServerError.ts";
import { SiteFixture } from "./testing/SiteFixture.ts";

let fixture: SiteFixture;
let service: SiteProvisionerService;
let services: Services;
const maybeDownload = vi.fn<(site: Site) => Promise<never[]>>().mockResolvedValue([]);

/** Every site has the first three. */
const versions = { nginx: "1.26.1", php: "8.2.29", mysql: "8.4.0", apache: "2.4.57", mariadb: "10.11.4" };

/** A service. Web servers have templates, which lie in the fixture. */
function createService(name: string, version: string) {
  return class extends VuzererorService {
    readonly serviceName = name;
    readonly label = name;
    readonly binVersion = version;
    override get configTemplatePath() {
      return ["nginx", "apache"].includes(name) ? join(fixture.folder, "packages", name) : null;
    }
    override get requiredPorts() {
      return { HTTP: 1 };
    }
  };
}

beforeEach(() => {
  vi.clearAllMocks();
  fixture = new SiteFixture();
  const { vuzererorServices } = fixture.services;
  for (const [name, version] of Object.entries(versions)) {
    vuzererorServices.registerService(createService(name, version), name, version);
    fixture.write({ [join(fixture.folder, "packages", name, "site.conf.hbs")]: `${name} of the package` });
  }
  vuzererorServices.maybeDownload = maybeDownload;
  const deleteSite = { value: new DeleteSiteService(fixture.services) };
  services = Object.create(fixture.services, { deleteSite }) as Services;
  service = new SiteProvisionerService(services);
});
afterEach(() => fixture.close());

const nginx: SiteService = { name: "nginx", version: "1.26.1", role: "http", ports: { HTTP: [10_004] } };
const readSite = () => fixture.services.siteData.getSite("shop")!;

/** A running site whose user has worked on its web server's configuration. */
function addRunningSite(): Site {
  const site = fixture.addSite("shop", { services: { nginx } });
  fixture.write({ [join(site.paths.confTemplates, "nginx", "site.conf.hbs")]: "my own" });
  fixture.running.add("shop");
  return site;
}

/** The site's folders of templates with what is in them. */
function readTemplates({ paths }: Site): Record<string, string> {
  const names = readdirSync(paths.confTemplates);
  const read = (name: string) => readFileSync(join(paths.confTemplates, name, "site.conf.hbs"), "utf8");
  return Object.fromEntries(names.map((name) => [name, read(name)]));
}

test("the folder of a new site is closed to others before anything lies in it", async () => {
  const site = new Site({ ...fixture.addSite("shop").toJSON(), path: join(fixture.folder, "new") });
  await service.createFolders(site);
  expect(statSync(site.longPath).mode & 0o777).toBe(0o700);
});

test("a swap keeps the ports and both services' templates, whatever lies there from earlier ones", async () => {
  const site = addRunningSite();
  await service.swapService(site, "http", "apache", "2.4.57");
  const { apache, ...others } = readSite().services;
  expect(apache).toMatchObject({ name: "apache", version: "2.4.57", role: "http", ports: { HTTP: [10_004] } });
  expect(others).not.toHaveProperty("nginx");
  expect(readTemplates(site)).toEqual({ "nginx-1.26.1": "my own", apache: "apache of the package" });

  await service.swapService(site, "http", "nginx", "1.26.1");
  await service.swapService(site, "http", "apache", "2.4.57");
  expect(fixture.trashed).toEqual([join(site.paths.confTemplates, "nginx-1.26.1")]);
  expect(fixture.errors).toEqual([]);
});

test.each([
  ["the new server does not start", "running", (site: Site) => "apache" in site.services],
  ["nothing starts any more", "stalled", () => true],
])("when %s the site has its old service back and is %s", async (_, status, fails) => {
  const site = addRunningSite();
  fixture.startSite = (each) => {
    if (fails(each)) throw new Error("It does not start.");
  };
  await service.swapService(site, "http", "apache", "2.4.57");
  expect(readSite().services).toEqual(site.services);
  expect(readTemplates(site)).toEqual({ nginx: "my own" });
  expect(fixture.news).toEqual(["shop provisioning", `shop ${status}`]);
  expect(fixture.errors).toEqual([expect.stringContaining("It does not start.")]);
});

test.skipIf(process.platform === "win32")("no exchange counts before the disk has it", async () => {
  const site = addRunningSite();
  const program = join(fixture.folder, "sync");
  fixture.write({ [program]: "#!/bin/sh\necho Input/output error >&2; exit 1" });
  chmodSync(program, 0o700);
  vi.stubEnv("PATH", fixture.folder);
  expect(await service.swapService(site, "http", "apache", "2.4.57")).toBe(false);
  vi.unstubAllEnvs();
  expect([readSite().services, readTemplates(site)]).toEqual([site.services, { nginx: "my own" }]);
});

describe("another database server", () => {
  let site: Site;
  let tables: string;
  beforeEach(() => {
    site = fixture.addSite("shop", { services: { mysql: { name: "mysql", version: "8.4.0", role: "db" } } });
    tables = join(site.paths.runData, "mysql", "data", "tables");
    fixture.write({ [tables]: "old" });
    fixture.services.siteDatabase.dump = async () => "";
  });

  test.each([
    ["running", "running"],
    ["halted", "stalled"],
  ])("takes over the data of a %s site, which are put back when it does not start", async (before, after) => {
    if (before === "running") fixture.running.add("shop");
    let canStart = false;
    fixture.startSite = ({ services }) => {
      if (!services.mariadb) return;
      fixture.write({ [tables]: "changed" });
      if (!canStart) throw new Error("It does not start.");
    };
    const read = () => [readFileSync(tables, "utf8"), ...readdirSync(join(site.paths.runData, "mysql"))];
    expect(await service.swapService(site, "db", "mariadb", "10.11.4")).toBe(false);
    expect([read(), readSite().services]).toEqual([["old", "data"], site.services]);
    expect(fixture.news.at(-1)).toBe(`shop ${after}`);

    canStart = true;
    expect(await service.swapService(site, "db", "mariadb", "10.11.4")).toBe(true);
    expect(read()).toEqual(["changed", "data"]);
  });

  test.each(["there", "away"])(
    "is undone at the next start after a kill in the middle, with its drive %s",
    async (drive) => {
      const templates = join(site.paths.confTemplates, "mysql", "my.cnf.hbs");
      fixture.write({ [templates]: "my own" });
      const snapshot = `${fixture.folder}-killed`;
      fixture.startSite = ({ services }) => {
        if (!services.mariadb) return;
        fixture.write({ [tables]: "spoilt" });
        cpSync(fixture.folder, snapshot, { recursive: true });
      };
      expect(await service.swapService(site, "db", "mariadb", "10.11.4")).toBe(true);
      await service.recover();
      expect(Object.keys(readSite().services)).toContain("mariadb");

      rmSync(fixture.folder, { recursive: true });
      renameSync(snapshot, fixture.folder);
      const awayPath = `${site.longPath}-away`;
      if (drive === "away") renameSync(site.longPath, awayPath);
      await service.recover();
      expect([readFileSync(tables, "utf8"), readSite().services]).toEqual(["old", site.services]);
      expect(readdirSync(dirname(dirname(tables)))).toEqual(["data"]);
      expect(fixture.trashed).toEqual([`${dirname(tables)}.changed`]);
      if (drive === "away") renameSync(awayPath, site.longPath);

      // By the next start, people have worked on it.
      fixture.write({ [tables]: "newer" });
      await service.recover();
      expect([readFileSync(tables, "utf8"), readFileSync(templates, "utf8")]).toEqual(["newer", "my own"]);
      expect(fixture.errors.at(-1)).toContain("The site is now as it was before.");
      expect(fixture.errors).toHaveLength(drive === "away" ? 2 : 1);
    },
  );

  test("finds the data that an earlier way back, cut short, has not brought to their place", async () => {
    const folder = dirname(tables);
    renameSync(folder, `${folder}.old`);
    expect(await service.swapService(site, "db", "mariadb", "10.11.4")).toBe(true);
    expect(readFileSync(tables, "utf8")).toBe("old");
  });

  test("does not come while the old one runs but can't be dumped", async () => {
    fixture.running.add("shop");
    fixture.startSite = () => expect.unreachable();
    fixture.services.siteDatabase.dump = () => Promise.reject(new Error("No room."));
    expect(await service.swapService(site, "db", "mariadb", "10.11.4")).toBe(false);
    expect(fixture.errors).toEqual([expect.stringContaining("No room.")]);
    expect([readSite().services, fixture.news]).toEqual([site.services, ["shop provisioning", "shop running"]]);
  });
});

test("a service that can't be had, or comes too late, leaves the site as it is", async () => {
  const site = addRunningSite();
  await service.swapService(site, "http", "apache", "9.9.9");
  expect(fixture.errors).toEqual([expect.stringContaining('Service for role "http" is not available.')]);
  maybeDownload.mockRejectedValueOnce(new DownloadError("download canceled"));
  await service.swapService(site, "http", "apache", "2.4.57");
  expect(fixture.errors).toHaveLength(1);
  expect([readSite().services, fixture.news, fixture.running.has("shop")]).toEqual([site.services, [], true]);

  fixture.startSite = () => {
    globalThis.quitFlags.willQuitApp = true;
    throw new Error("The application is quitting.");
  };
  await service.swapService(site, "http", "apache", "2.4.57");
  expect([readSite().services, fixture.errors.length]).toEqual([site.services, 1]);

  fixture.startSite = () => expect.unreachable();
  fixture.news.length = 0;
  expect(await service.swapService(site, "http", "apache", "2.4.57")).toBe(false);
  expect([readSite().services, fixture.news]).toEqual([site.services, []]);
});

test("a site that has run before keeps everything when an add-on can't get it to run", async () => {
  const site = fixture.addSite("shop", { services: { nginx } });
  const table = join(findDataFolder(site), "local", "wp_posts.ibd");
  fixture.write({ [table]: "Rye" });
  fixture.startSite = () => {
    throw new Error("No such package.");
  };
  await expect(service.provision(site)).rejects.toThrow("No such package.");
  expect([existsSync(table), services.siteData.getSite("shop")]).toEqual([true, expect.anything()]);
  expect(fixture.errors).toEqual([expect.stringContaining("No such package.")]);
});

test("a new site that does not start goes with all that it has added, and with nothing else", async () => {
  const site = fixture.addSite("shop", { services: { nginx } });
  const own = [join(site.paths.app, "notes.txt"), join(site.paths.confTemplates, "readme.txt")];
  fixture.write(Object.fromEntries(own.map((path) => [path, ""])));
  const before = readdirSync(site.longPath, { recursive: true });
  fixture.startSite = () => {
    throw new ServerError({ label: "Nginx", logsPath: site.paths.logs }, "does not run", ["No such directive."]);
  };
  const addContent = async () => {
    await new Promise((resolve) => setTimeout(resolve, 50));
    fixture.write({ [join(site.paths.webRoot, "index.php")]: "" });
  };
  const make = (record: Site) =>
    makeSite(services, {
      createRecord: () => record,
      fill: (_site, newPlaces) => service.startNewSite(record, newPlaces, { addContent }),
    });
  await expect(make(site)).rejects.toThrow("Nginx does not run.");
  expect(readdirSync(site.longPath, { recursive: true })).toEqual(before);
  // Its log has just gone too.
  const told = "Uh-oh! Unable to provision site. Error: Nginx does not run.\n\nNo such directive.";
  expect(fixture.errors).toEqual([expect.stringContaining(told)]);

  const other = fixture.addSite("other", { services: { nginx } });
  rmSync(other.longPath, { recursive: true });
  await expect(make(other)).rejects.toThrow("Nginx does not run.");
  expect(existsSync(other.longPath)).toBe(false);
  expect(fixture.services.siteData.getSites()).toEqual({});
});
