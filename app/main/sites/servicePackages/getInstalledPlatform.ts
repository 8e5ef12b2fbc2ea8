import { existsSync } from "node:fs";
import { join } from "node:path";
import { VuzererorServicePlatform } from "../../../shared/constants/servicePlatforms.ts";
import { getVuzererorServicePlatform } from "../../../shared/helpers/getVuzererorServicePlatform.ts";
import type { VuzererorService } from "./VuzererorService.ts";

type Platform = ReturnType<typeof getVuzererorServicePlatform>;

/** Which platform's programs lie in the service's package: those of an older platform run on some machines too. */
export function getInstalledPlatform({ serviceName, binVersion, bins }: VuzererorService): Platform {
  const [programs = {}] = Object.values(bins);
  const [program = ""] = Object.values(programs);
  const packageStart = program.lastIndexOf(`${serviceName}-${binVersion}`);
  const [binFolder] = /^.*?[\\/]bin(?=[\\/])/.exec(program.slice(packageStart)) ?? [];
  if (packageStart < 0 || !binFolder) return getVuzererorServicePlatform();

  const isInstalled = (platform: Platform) => existsSync(join(program.slice(0, packageStart), binFolder, platform));
  const installed = Object.values(VuzererorServicePlatform).filter(isInstalled);
  // A package that its developer works on holds the programs of all.
  return installed.length === 1 ? installed[0]! : getVuzererorServicePlatform();
}
