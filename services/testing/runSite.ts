// Runs one site with the service packages of a user-data folder, until its standard input ends. It is a separate
// program, so that tests can run it as another user.
import { once } from "node:events";
import { cpSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { findFreePorts } from "../../test/support/findFreePorts.ts";
import { orvelLogger } from "../../app/node/orvelLogger.ts";
import { AddonLoaderService } from "../../app/main/platform/addons/AddonLoaderService.ts";
import { ConfigTemplatesService } from "../../app/main/sites/configTemplates/ConfigTemplatesService.ts";
import { moduleResolutionMain } from "../../app/main/platform/addons/moduleResolutionMain.ts";
import { Process } from "../../app/main/platform/processes/Process.ts";
import { ProcessGroup } from "../../app/main/platform/processes/ProcessGroup.ts";
import { setServiceContainer } from "../../app/main/platform/serviceContainer/getServiceContainer.ts";
import type { ServiceContainer } from "../../app/main/platform/serviceContainer/ServiceContainer.ts";
import { SiteDatabaseService } from "../../app/main/sites/siteDatabase/SiteDatabaseService.ts";
import { VuzererorServicesService } from "../../app/main/sites/servicePackages/VuzererorServicesService.ts";
import { VuzererorServiceSharedUtils } from "../../app/shared/helpers/VuzererorServiceSharedUtils.ts";
import { Site } from "../../app/shared/models/Site.ts";
import { processContext } from "../../app/shared/processContext.ts";
import type { SiteServices } from "../../app/shared/types/SiteJSON.ts";

const [userDataPath = "", sitePath = "", options = "{}"] = process.argv.slice(2);
const appPath = join(import.meta.dirname, "../../app");
processContext.shellPaths = { appPath, resourcesPath: userDataPath, userDataPath };
moduleResolutionMain();
setServiceContainer({ services: {} } as unknown as ServiceContainer);

const vuzererorServices = new VuzererorServicesService();
const site = new Site({
  id: "shop",
  name: "Shop",
  domain: "shop.local",
  path: sitePath,
  services: await chooseServices(new AddonLoaderService({})),
  ...(JSON.parse(options) as object),
});
const services = vuzererorServices.getSiteServices(site);

for (const { configTemplatePath, siteConfigTemplatePath } of services) {
  if (configTemplatePath) cpSync(configTemplatePath, siteConfigTemplatePath, { recursive: true });
}
await new ConfigTemplatesService({ orvelLogger, vuzererorServices }).compileServiceConfigs(site);
for (const service of services) await service.preprovision();
for (const { runPath, logsPath } of services) {
  for (const folder of [runPath, logsPath]) mkdirSync(folder, { recursive: true });
  // A power failure leaves Apache's file without its content.
  writeFileSync(join(runPath, "httpd.pid"), "");
}
const group = new ProcessGroup(services.flatMap((service) => service.start()).map((each) => new Process(each)));
await new SiteDatabaseService({ vuzererorServices }).waitForDB(site);
process.stdout.write(`${JSON.stringify(services)}\n`);

process.stdin.resume();
await once(process.stdin, "end");
await group.stopAll();

/** Chooses all services that the packages contain, each with free ports. */
async function chooseServices(loader: AddonLoaderService): Promise<SiteServices> {
  const chosen: SiteServices = {};
  for (const { name, version } of loader.loadAddonsInRepos()) {
    const role = VuzererorServiceSharedUtils.getRoleByServiceName(name);
    const pools = ["HTTP", "MYSQL", "WEB", "SMTP", "cgi"];
    const free = await findFreePorts(pools.length);
    const ports = Object.fromEntries(pools.map((pool, index) => [pool, [free[index]!]]));
    chosen[name] = { name, role, version: version.split("+")[0]!, ports };
  }
  return chosen;
}
