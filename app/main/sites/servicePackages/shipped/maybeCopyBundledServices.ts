import { constants, cpSync, statSync } from "node:fs";
import { mkdir, readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { compare, parse, type SemVer } from "semver";
import { getSafePath } from "../../../../shared/helpers/getSafePath.ts";
import { getVuzererorServicePlatform } from "../../../../shared/helpers/getVuzererorServicePlatform.ts";
import { processContext } from "../../../../shared/processContext.ts";
import { orvelLogger } from "../../../../node/orvelLogger.ts";
import { putInPlace, removeUnfinished } from "../../../../node/files/putInPlace.ts";
import { getServiceNameFromDir, getVersionFromDir, hasPlatformBinaryDir } from "./packageFolders.ts";

interface ServicePackage {
  path: string;
  folderName: string;
  /** Null when the folder's name tells none. */
  version: SemVer | null;
  /** Tells packages of one version apart. */
  build: number;
  /** Whether it has programs for this platform that can be used. */
  hasBinaries: boolean;
}

const logger = orvelLogger.child({ thread: "main", func: "maybeCopyBundledServices" });

/**
 * Brings the service packages that ship with the application to where services are loaded from. A package stays away
 * when there is one of its version that is as good, and takes the place of older builds. To be done before add-ons load.
 */
export async function maybeCopyBundledServices(
  resourcesPath = processContext.shellPaths?.resourcesPath,
  userDataPath = processContext.shellPaths?.userDataPath,
  platform: string = getVuzererorServicePlatform(),
): Promise<void> {
  const startMs = performance.now();
  if (!resourcesPath || !userDataPath) {
    throw new Error(
      "The required paths were not provided and not found: the resources folder and the user-data folder.",
    );
  }
  const destination = join(getSafePath(userDataPath), "vuzereror-services");
  await mkdir(destination, { recursive: true });
  await removeUnfinished(destination);
  const shippedPackages = await readPackages(join(resourcesPath, "vuzereror-services"), platform);
  const existingPackages = await readPackages(destination, platform);
  // Downloaded programs come into a package that is there already.
  for (const { path } of existingPackages) await removeUnfinished(join(path, "bin"));

  for (const shipped of shippedPackages) {
    const rivals = existingPackages.filter((existing) => isSameVersion(existing, shipped));
    const best = rivals.reduce((best, rival) => (isBetter(best, rival) ? best : rival), shipped);
    if (best === shipped) {
      // Everything else waits for this, so it may hold up the process, which makes it several times as fast.
      await putInPlace(join(destination, shipped.folderName), async (path) => {
        cpSync(shipped.path, path, { recursive: true, verbatimSymlinks: true, mode: constants.COPYFILE_FICLONE });
      });
    }
    for (const { path } of rivals.filter((rival) => rival.build < shipped.build && rival !== best)) {
      await rm(path, { recursive: true, force: true, maxRetries: 5 });
    }
  }
  logger.info(`Finished maybeCopyBundledServices in ${((performance.now() - startMs) / 1000).toFixed(3)}s`);
}

async function readPackages(folder: string, platform: string): Promise<ServicePackage[]> {
  const folderNames = (await readdir(folder)).filter((name) => getServiceNameFromDir(name) && getVersionFromDir(name));
  return folderNames.map((folderName) => {
    const path = join(folder, folderName);
    const version = parse(getVersionFromDir(folderName));
    const build = Number(version?.build[0] ?? 0);
    // A download that was cut short may have left nothing but programs, and a power failure nothing but empty files.
    const manifest = statSync(join(path, "package.json"), { throwIfNoEntry: false });
    const hasBinaries = Boolean(manifest?.size) && hasPlatformBinaryDir(path, platform);
    return { path, folderName, version, build, hasBinaries };
  });
}

/** Apart from the build. What has no version or no number as its build is like nothing else. */
function isSameVersion(one: ServicePackage, other: ServicePackage): boolean {
  if (!one.version || !other.version || Number.isNaN(one.build + other.build)) return false;
  const isSameService = getServiceNameFromDir(one.folderName) === getServiceNameFromDir(other.folderName);
  return isSameService && compare(one.version, other.version) === 0;
}

/** A newer build without programs for this platform would leave the sites without their service. */
function isBetter(one: ServicePackage, other: ServicePackage): boolean {
  return one.hasBinaries === other.hasBinaries ? one.build > other.build : one.hasBinaries;
}
