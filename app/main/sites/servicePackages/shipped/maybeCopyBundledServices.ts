import { constants, cpSync, existsSync, rmSync, writeFileSync } from "node:fs";
import { mkdir, readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { compare, parse, type SemVer } from "semver";
import { getSafePath } from "../../../../shared/helpers/getSafePath.ts";
import { getVuzererorServicePlatform } from "../../../../shared/helpers/getVuzererorServicePlatform.ts";
import { processContext } from "../../../../shared/processContext.ts";
import { orvelLogger } from "../../../../node/orvelLogger.ts";
import { flushDisks } from "../../../../node/files/flushDisks.ts";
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
 * The name of a file that is there until the disk has all that was copied: a power failure before that leaves empty files. To
 * wait for the disk would hold up the start.
 */
const copyingMark = ".copying";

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
  const mark = join(destination, copyingMark);
  const isDoubtful = ({ folderName }: ServicePackage) =>
    existsSync(mark) && shippedPackages.some((shipped) => shipped.folderName === folderName);
  const existingPackages = (await readPackages(destination, platform)).filter((existing) => !isDoubtful(existing));
  // Downloaded programs come into a package that is there already.
  for (const { path } of existingPackages) await removeUnfinished(join(path, "bin"));

  for (const shipped of shippedPackages) {
    const rivals = existingPackages.filter((existing) => isSameVersion(existing, shipped));
    const best = rivals.reduce((best, rival) => (isBetter(best, rival) ? best : rival), shipped);
    if (best === shipped) {
      writeFileSync(mark, "");
      // Everything else waits for this, so it may hold up the process, which makes it several times as fast.
      const copy = async (path: string) =>
        cpSync(shipped.path, path, { recursive: true, verbatimSymlinks: true, mode: constants.COPYFILE_FICLONE });
      await putInPlace(join(destination, shipped.folderName), copy, { flush: false });
    }
    for (const { path } of rivals.filter((rival) => rival.build < shipped.build && rival !== best)) {
      await rm(path, { recursive: true, force: true, maxRetries: 5 });
    }
  }
  if (existsSync(mark)) {
    flushDisks([destination])
      .then(() => rmSync(mark, { force: true }))
      .catch((error: unknown) => logger.warn("The next start copies the services again.", { error }));
  }
  logger.info(`Finished maybeCopyBundledServices in ${((performance.now() - startMs) / 1000).toFixed(3)}s`);
}

async function readPackages(folder: string, platform: string): Promise<ServicePackage[]> {
  const folderNames = (await readdir(folder)).filter((name) => getServiceNameFromDir(name) && getVersionFromDir(name));
  return folderNames.map((folderName) => {
    const path = join(folder, folderName);
    const version = parse(getVersionFromDir(folderName));
    const build = Number(version?.build[0] ?? 0);
    // A download that was cut short may have left nothing but programs, which nobody can use.
    const hasBinaries = existsSync(join(path, "package.json")) && hasPlatformBinaryDir(path, platform);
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
