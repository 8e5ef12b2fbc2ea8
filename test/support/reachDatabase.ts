import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { createImportSQLFile } from "../../app/main/sites/siteDatabase/importSQLFile.ts";
import { SiteDatabaseService } from "../../app/main/sites/siteDatabase/SiteDatabaseService.ts";
import { SiteQueue } from "../../app/main/sites/registry/SiteQueue.ts";
import type { VuzererorServicesService } from "../../app/main/sites/servicePackages/VuzererorServicesService.ts";
import { Site } from "../../app/shared/models/Site.ts";
import type { SiteJSON } from "../../app/shared/types/SiteJSON.ts";
import type { Orvel } from "./startOrvel.ts";

/** Gives this process access to the database of a running site, through the application's own services. */
export async function reachDatabase({ userDataPath }: Orvel, record: SiteJSON) {
  const packagesPath = join(userDataPath, "vuzereror-services");
  const packageName = (await readdir(packagesPath)).find((name) => name.startsWith("mariadb-"))!;
  const service = {
    bin: { mysql: join(packagesPath, packageName, "bin", "linux", "mysql") },
    configPath: join(userDataPath, "run", record.id, "conf", "mariadb"),
    env: {},
  };
  const vuzererorServices = { getSiteServiceByRole: () => service } as unknown as VuzererorServicesService;
  const siteQueue = new SiteQueue();
  const siteDatabase = new SiteDatabaseService({ vuzererorServices, siteQueue });
  const importSQLFile = createImportSQLFile({ siteDatabase, siteQueue, vuzererorServices });
  const site = new Site(record);
  return {
    service,
    query: (statement: string) => siteDatabase.runQuery(site, statement),
    importFile: (sqlFile: string, asRoot = false) => importSQLFile(site, sqlFile, { asRoot }),
  };
}
