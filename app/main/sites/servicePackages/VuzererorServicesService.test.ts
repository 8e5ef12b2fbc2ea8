import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { processContext } from "../../../shared/processContext.ts";
import { Site } from "../../../shared/models/Site.ts";
import type { SiteServices } from "../../../shared/types/SiteJSON.ts";
import { VuzererorService } from "./VuzererorService.ts";
import { VuzererorServicesService } from "./VuzererorServicesService.ts";

beforeEach(() => {
  processContext.shellPaths = { appPath: "/app", resourcesPath: "/extraResources", userDataPath: "/user" };
  processContext.homePath = "/home/ann";
});
afterEach(() => vi.unstubAllGlobals());

const services = new VuzererorServicesService();

function register(serviceName: string, binVersion: string, programs = { [process.platform]: {} }): void {
  class TestService extends VuzererorService {
    readonly serviceName = serviceName;
    readonly label = serviceName.toUpperCase();
    readonly binVersion = binVersion;
    override get bins() {
      return programs;
    }
  }
  services.registerService(TestService, serviceName, binVersion);
}

function createSite(versions: Record<string, string>): Site {
  const entries = Object.entries(versions).map(([name, version]) => [name, { name, version }]);
  return new Site({ id: "abc", path: "~/Sites/blog", services: Object.fromEntries(entries) as SiteServices });
}

test("a site gets the wanted version of each service, else the newest patch of it", () => {
  for (const version of ["8.1.9", "8.1.29", "8.0.30", "8.10.0"]) register("php", version);
  for (const version of ["1.9.0", "1.24.1"]) register("mailpit", version);
  register("nginx", "1.22.1");

  const find = (versions: Record<string, string>) =>
    services.getSiteServices(createSite(versions)).map(({ serviceName, binVersion }) => `${serviceName} ${binVersion}`);
  expect(find({ nginx: "1.22.1", php: "8.1.9" })).toEqual(["nginx 1.22.1", "php 8.1.9"]);
  expect(find({ php: "8.1.10" })).toEqual(["php 8.1.29"]);
  expect(find({ php: "8.0.99+3" })).toEqual(["php 8.0.30"]);
  expect(find({ php: "8.2.0", mailpit: "0.1.0" })).toEqual(["mailpit 1.24.1"]);

  const site = createSite({ nginx: "1.22.1", php: "8.2.0" });
  expect(services.getMissingServices(site)).toMatchObject([{ name: "php", version: "8.2.0" }]);
  expect(services.getSiteService(site, "php")).toBeNull();
  expect(services.getSiteService(site, "mailpit")).toBeNull();
  // Another instance, as helpers make them, knows the same services.
  expect(new VuzererorServicesService().getLatestVersion("php", site)?.binVersion).toBe("8.10.0");
});

test.each([
  ["8.0.35", "mysql-8.0.35"],
  ["8.0.16", "mysql-8.0.35"],
  ["8.4.9", "mysql-8.4.0"],
  ["5.7.28", undefined],
  ["any", undefined],
])("for MySQL %s an import takes %s", (wanted, expected) => {
  const known = { mysql: { "8.4.0+2": {}, "8.0.11": {}, "8.0.35": {}, latest: {} } };
  expect(services.getClosestServiceString("mysql", wanted, known)).toBe(expected);
  expect(services.getClosestServiceString("mariadb", wanted, known)).toBeUndefined();
});

test("a service that can't be built is named, and looked up by its role it only counts as missing", () => {
  class Broken extends VuzererorService {
    readonly serviceName = "mariadb";
    readonly label = "MariaDB";
    readonly binVersion = "10.11.18";
    override readonly _logger = (() => {
      throw new Error("no");
    })();
  }
  services.registerService(Broken, "mariadb", "10.11.18");
  const site = createSite({ mariadb: "10.11.18" });
  site.services.mariadb!.role = "db";
  expect(() => services.getSiteServices(site)).toThrow("Unable to instantiate service: mariadb 10.11.18");
  expect(services.getSiteServiceByRole(site, "db")).toBeNull();
});

test("only services with programs for this machine are offered, those of an older platform too", () => {
  vi.stubGlobal("process", { ...process, platform: "darwin", arch: "arm64" });
  const packages = mkdtempSync(join(tmpdir(), "orvel-packages-"));
  onTestFinished(() => rmSync(packages, { recursive: true }));
  const at = (version: string, platform: string, isThere = true) => {
    const folder = join(packages, `apache-${version}`, "bin", platform);
    if (isThere) mkdirSync(folder, { recursive: true });
    return { apache: folder };
  };
  register("apache", "2.4.1", { darwin: at("2.4.1", "darwin") });
  register("apache", "2.4.2", { darwin: at("2.4.2", "darwin"), "darwin-arm64": at("2.4.2", "darwin-arm64") });
  register("apache", "2.4.3", { linux: at("2.4.3", "linux") });
  // The download of its programs was cut short.
  register("apache", "2.4.4", { darwin: at("2.4.4", "darwin", false) });
  const { apache } = services.getRegisteredServices("http");
  expect(Object.keys(apache!)).toEqual(["2.4.1", "2.4.2"]);

  const programs = (version: string) => services.getSiteService(createSite({ apache: version }), "apache")!.bin;
  expect(programs("2.4.1")).toEqual(at("2.4.1", "darwin"));
  expect(programs("2.4.2")).toEqual(at("2.4.2", "darwin-arm64"));
});

test("windows get where a service of a site lies and listens", () => {
  register("nginx", "1.22.1", { [process.platform]: {} });
  const site = createSite({ nginx: "1.22.1" });
  const service = services.getSiteService(site, "nginx")!;
  expect(JSON.parse(JSON.stringify(service))).toMatchObject({
    serviceName: "nginx",
    port: null,
    ports: null,
    configPath: "/user/run/abc/conf/nginx",
    runPath: "/user/run/abc/nginx",
    logsPath: "/home/ann/Sites/blog/logs/nginx",
  });
  site.services.nginx!.ports = { HTTP: [10_004, 10_005], OTHER: [10_006] };
  expect(service.port).toBe(10_004);
  site.services.nginx!.ports = { HTTP: [] };
  expect(service.port).toBeNull();
});
