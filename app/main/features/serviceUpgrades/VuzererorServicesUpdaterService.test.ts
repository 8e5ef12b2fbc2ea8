import { existsSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { AddonRecord } from "../../../shared/types/AddonRecord.ts";
import type { Services } from "../../start/Services.ts";
import { SiteProvisionerService } from "../../sites/siteProvisioner/SiteProvisionerService.ts";
import { SiteFixture } from "../../sites/siteProvisioner/testing/SiteFixture.ts";
import type { CatalogueService } from "../../sites/servicePackages/catalogue.ts";
import { VuzererorService } from "../../sites/servicePackages/VuzererorService.ts";
import { VuzererorServicesUpdaterService } from "./VuzererorServicesUpdaterService.ts";

let fixture: SiteFixture;
let updater: VuzererorServicesUpdaterService;
/** All versions of PHP in the catalogue. */
let offered: string[];
let packagePath: string;

beforeEach(() => {
  fixture = new SiteFixture();
  const { addonLoader, vuzererorServices } = fixture.services;
  const siteProvisioner = new SiteProvisionerService(fixture.services);
  updater = new VuzererorServicesUpdaterService(
    Object.create(fixture.services, { siteProvisioner: { value: siteProvisioner } }) as Services,
  );

  for (const version of ["8.2.10", "8.2.20"]) {
    class Php extends VuzererorService {
      readonly serviceName = "php";
      readonly label = "PHP";
      readonly binVersion = version;
      override get bins() {
        return { [process.platform]: {} };
      }
    }
    vuzererorServices.registerService(Php, "php", version);
  }
  packagePath = join(fixture.folder, "data", "vuzereror-services", "php-8.2.10+3");
  fixture.write({ [join(packagePath, "package.json")]: "" });
  addonLoader.loadedAddons = [{ name: "php", version: "8.2.10+3" } as AddonRecord];
  offered = [];
  vuzererorServices.getDownloadableServices = async () => {
    const php: Record<string, CatalogueService> = {};
    for (const version of offered) {
      const binVersion = version.split("+")[0]!;
      php[binVersion] = { name: "php", label: "PHP", version, binVersion, size: 1, url: "", bins: {} };
    }
    return offered.length > 0 ? { php } : ({} as Record<string, typeof php>);
  };
  vuzererorServices.installPackages = async () => {};

  for (const id of ["blog", "shop"]) {
    fixture.addSite(id, { services: { php: { name: "php", version: "8.2.10", role: "php" } } });
    fixture.running.add(id);
  }
});
afterEach(() => {
  const { vuzererorServices } = fixture.services;
  for (const version of ["8.2.10", "8.2.20"]) vuzererorServices.deregisterService("php", version);
  fixture.close();
});

const listVersions = () =>
  Object.values(fixture.services.siteData.getSites()).map(({ services }) => services.php!.version);
const listRegistered = () => Object.keys(fixture.services.vuzererorServices.getRegisteredServices().php!);

test("while one site can't be moved, the old version stays", async () => {
  fixture.startSite = ({ id, services }) => {
    if (id === "shop" && services.php!.version === "8.2.20") throw new Error("It does not start.");
  };
  await updater.upgradeVuzererorService("php", "8.2.10", "8.2.20");
  expect(listVersions()).toEqual(["8.2.20", "8.2.10"]);
  expect([...fixture.running].toSorted()).toEqual(["blog", "shop"]);
  expect([existsSync(packagePath), listRegistered()]).toEqual([true, ["8.2.10", "8.2.20"]]);

  fixture.startSite = () => {};
  await updater.upgradeVuzererorService("php", "8.2.10", "8.2.20");
  expect(listVersions()).toEqual(["8.2.20", "8.2.20"]);
  expect([existsSync(packagePath), listRegistered()]).toEqual([false, ["8.2.20"]]);
});

test.each([
  ["that is not there afterwards", "8.2.30"],
  ["whose build is still the old one afterwards", "8.2.10"],
])("an upgrade to a version %s changes nothing, and the user learns of it", async (_, version) => {
  offered = [`${version}+9`];
  await expect(updater.upgradeVuzererorService("php", "8.2.10", version)).rejects.toThrow("is not available");
  expect(fixture.errors).toEqual([`Uh-oh! Unable to update PHP. PHP ${version} is not available.`]);
  expect(fixture.news).toEqual(["blog provisioning", "shop provisioning", "blog running", "shop running"]);
  expect([listVersions(), existsSync(packagePath)]).toEqual([["8.2.10", "8.2.10"], true]);
});

test.each([
  [["constructor", "8.2.10", "8.2.20"], 'Sites have no service "constructor".'],
  [["nginx", "1.22.1", "1.26.1"], 'Sites have no service "nginx".'],
  [["php", "8.2", "8.2.20"], '"8.2" is not a version'],
  [["php", "8.2.10", "../8.2.20"], '"../8.2.20" is not a version'],
  [["php", "8.2.10", "8.2.10"], "There is no newer build of PHP 8.2.10."],
])("%j is refused before anything happens", async ([name, from, to], message) => {
  await expect(updater.upgradeVuzererorService(name!, from!, to!)).rejects.toThrow(message);
  expect([fixture.news, existsSync(packagePath)]).toEqual([[], true]);
});

test.each([
  [["8.2.29+0", "8.3.1+0", "8.2.9+0"], "8.2.29+0"],
  [["8.2.10+3"], "8.2.10+3"],
  [["8.2.10+2", "8.3.1+0"], undefined],
])("of the versions %j a site on PHP 8.2.10+3 is offered %s", async (versions, expected) => {
  offered = versions;
  const { latestAvailableService, currentVersion } = await updater.getServiceUpdateData("php", "8.2.10");
  expect([latestAvailableService?.version, currentVersion]).toEqual([expected, "8.2.10+3"]);
});

test("without an installed version or a catalogue there is no answer about updates", async () => {
  await expect(updater.getServiceUpdateData("php", "8.1.0")).rejects.toThrow("PHP 8.1.0 is not installed.");
  await expect(updater.getServiceUpdateData("php", "8.2.10")).rejects.toThrow("There are no downloads of PHP.");
});
