import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { processContext } from "../../../shared/processContext.ts";
import { UserData } from "../../platform/app/UserData.ts";
import type { HttpGateway } from "../../platform/http/HttpGateway.ts";
import { VuzererorService } from "./VuzererorService.ts";
import { VuzererorServicesService } from "./VuzererorServicesService.ts";

let folder: string;
let services: VuzererorServicesService;
const jsonRequest = vi.fn<HttpGateway["jsonRequest"]>();

beforeEach(() => {
  vi.stubGlobal("process", { ...process, platform: "linux" });
  folder = mkdtempSync(join(tmpdir(), "orvel-catalogue-"));
  processContext.shellPaths = { appPath: folder, resourcesPath: folder, userDataPath: folder };
  processContext.orvelVersion = "10.2.0";
  jsonRequest.mockReset();
  services = new VuzererorServicesService({
    httpGateway: { jsonRequest } as Partial<HttpGateway> as HttpGateway,
    userData: UserData,
  });
});
afterEach(() => {
  for (const [name, versions] of Object.entries(services.getRegisteredServices())) {
    for (const version of Object.keys(versions)) services.deregisterService(name, version);
  }
  vi.unstubAllGlobals();
  rmSync(folder, { recursive: true });
});

function register(name: string, version: string): void {
  class Installed extends VuzererorService {
    readonly serviceName = name;
    readonly label = name.toUpperCase();
    readonly binVersion = version;
    override get bins() {
      return { linux: {} };
    }
  }
  services.registerService(Installed, name, version);
}

function offer(...offered: [name: string, version: string, more?: object][]): void {
  const catalogue: Record<string, Record<string, object>> = {};
  for (const [name, version, more] of offered) {
    const [binVersion] = version.split("+");
    const bins = { linux: { size: 2, url: `https://files/${version}/linux`, md5Hash: "abc" } };
    const service = { name, label: name.toUpperCase(), version, binVersion, size: 1, url: "https://files/x", bins };
    (catalogue[name] ??= {})[version] = { ...service, ...more };
  }
  jsonRequest.mockResolvedValue(catalogue);
}

test("the catalogue offers the latest build of what runs here, and what is installed comes before it", async () => {
  offer(
    ["php", "7.4.30+10"],
    ["php", "7.4.30+9"],
    ["php", "8.10.0+1"],
    ["php", "8.9.9+0", { engines: { "orvel-by-tarnwell": ">=10.2" } }],
    ["php", "8.1.0+0", { engines: { "orvel-by-tarnwell": ">=11" } }],
    ["php", "8.1.1+0", { endOfLife: "2020-01-01" }],
    ["php", "8.1.2+0", { bins: { darwin: {} } }],
    ["mailpit", "1.0.0+0"],
  );
  register("php", "8.9.9");
  const { php, ...others } = await services.getServices("php");
  expect(others).toEqual({});
  expect(Object.values(php!).map(({ version }) => version)).toEqual(["8.10.0+1", "8.9.9", "7.4.30+10"]);
  expect(jsonRequest.mock.lastCall).toEqual([
    "https://static.gettarnwell.example/orvel-vuzereror-services/site-services-v2.json",
    { timeout: 5000 },
    600_000,
  ]);
  UserData.set("site-services", { mode: "beta" });
  expect(await services.getServices()).toHaveProperty("mailpit");
  expect(jsonRequest.mock.lastCall![0]).toContain("site-services-v2.beta.json");
});

test.each([
  ["no network", () => jsonRequest.mockRejectedValue(new Error("offline"))],
  ["a page in its place", () => jsonRequest.mockResolvedValue({ error: "Please sign in" })],
  ["a name that leads elsewhere", () => offer(["php", "8.1.0+0", { name: "../php" }])],
])("with %s there is what is installed", async (_, prepare) => {
  prepare();
  register("nginx", "1.22.1");
  expect(await services.getServices()).toEqual({ nginx: { "1.22.1": expect.anything() as unknown } });
});

test("only what a site lacks is downloaded, and another patch of its version will do", async () => {
  offer(["php", "8.1.29+3"], ["mysql", "8.4.0+2"]);
  register("nginx", "1.22.1");
  const label = (items: { label: string; extract: boolean }[]) => items.map((each) => [each.label, each.extract]);

  expect(await services.getRequiredDownloads({ nginx: "1.22.1" })).toEqual([]);
  expect(jsonRequest).not.toHaveBeenCalled();
  expect(label(await services.getRequiredDownloads({ nginx: "1.22.0", apache: "2.4.1" }))).toEqual([
    ["NGINX 1.22.1", false],
  ]);
  const downloads = await services.getRequiredDownloads({ php: "8.1.10", nginx: "1.22.1" });
  const dest = join(folder, "vuzereror-services", "php-8.1.29+3");
  const item = { label: "PHP 8.1.29", extract: true };
  expect(downloads).toMatchObject([
    { ...item, size: 1, url: "https://files/x", dest },
    { ...item, size: 2, url: "https://files/8.1.29+3/linux", md5Hash: "abc", dest: join(dest, "bin", "linux") },
  ]);
});

test.each([0, 1])("a cancelled part %i takes its package away, unless it was there before", async (part) => {
  offer(["php", "8.1.29+3"]);
  const dest = join(folder, "vuzereror-services", "php-8.1.29+3");
  const cancel = async () => {
    const downloads = await services.getRequiredDownloads({ php: "8.1.29" });
    mkdirSync(dest, { recursive: true });
    writeFileSync(join(dest, "package.json"), "");
    await downloads[part]!.onCancel?.();
    return existsSync(dest);
  };
  expect(await cancel()).toBe(false);
  mkdirSync(dest);
  expect(await cancel()).toBe(true);
});
