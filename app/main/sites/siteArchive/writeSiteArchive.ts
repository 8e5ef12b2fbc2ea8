import { rm } from "node:fs/promises";
import { availableParallelism } from "node:os";
import { dirname } from "node:path";
import { fileURLToPath } from "node:url";
import { putInPlace } from "../../../node/files/putInPlace.ts";
import { filters } from "../../../shared/hooks/HooksMain.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { showNotification } from "../../platform/messages/showNotification.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { replaceOwnPort } from "../addresses/replaceOwnPort.ts";
import { runWorker } from "../../platform/workers/runWorker.ts";
import { UnfinishedWork } from "../registry/UnfinishedWork.ts";
import { runOnlyDatabase } from "../siteDatabase/runOnlyDatabase.ts";
import type { ExportJob } from "./exportSiteWorker.ts";

type Collaborators = Pick<
  SitesFloor,
  "configTemplates" | "siteChanges" | "siteDatabase" | "siteProcessManager" | "userData" | "vuzererorServices" | "wpCli"
>;

interface Options {
  /** An archive that is there already is replaced only by a whole one. */
  outputPath: string;
  /** The files to leave out, as glob patterns that are separated by commas. */
  filter: string;
  /** Runs as long as the database does. */
  readDatabase?: () => Promise<unknown>;
}

const workerPath = fileURLToPath(new URL("exportSiteWorker.ts", import.meta.url));

const workerEnvironment = {
  UV_THREADPOOL_SIZE: String(availableParallelism()),
  // Otherwise it would let what it has read pile up, to twice the memory.
  NODE_OPTIONS: "--max-semi-space-size=4",
};

/** Writes all of a site into a zip archive. A site that is stopped stays so. Call this in the site's queue. */
export async function writeSiteArchive(services: Collaborators, site: Site, options: Options): Promise<void> {
  const { outputPath, filter, readDatabase } = options;
  services.siteChanges.requireWhole(site);
  await dump(services, site, readDatabase).catch(
    notifyAndThrow("Error when exporting site", `Could not dump database from ${site.name}`),
  );
  const needsAddons = filters.has("exportSiteFileFilter");
  await archiveFolder(services, { site: site.toJSON(), filter, needsAddons, outputPath }).catch(
    notifyAndThrow("Error when compressing site", `Could not compress ${site.name}`),
  );
}

/** Only packs what is there. */
export async function archiveFolder(
  services: Pick<SitesFloor, "userData">,
  job: Omit<ExportJob, "unfinishedPath">,
): Promise<void> {
  await putInPlace(job.outputPath, async (unfinishedPath) => {
    const write = () => runWorker(workerPath, { ...job, unfinishedPath }, workerEnvironment);
    await noteFolders(services).during(job.site.id, dirname(unfinishedPath), write);
  });
}

/** Those of an earlier run. */
export async function removeUnfinishedArchives(services: Pick<SitesFloor, "siteQueue" | "userData">): Promise<void> {
  await noteFolders(services).settle(services, (folder) => rm(folder, { recursive: true, force: true, maxRetries: 5 }));
}

/** They lie where people want their archives, so they would stay there for ever. */
const noteFolders = (services: Pick<SitesFloor, "userData">) =>
  new UnfinishedWork<string>(services, "unfinished-archives");

/** For people who do something else meanwhile. The reason is told by the caller. */
function notifyAndThrow(title: string, body: string): (error: unknown) => never {
  return (error) => {
    showNotification({ title, body, silent: true });
    throw error;
  };
}

async function dump(services: Collaborators, site: Site, readDatabase?: () => Promise<unknown>): Promise<void> {
  const { siteDatabase, siteProcessManager, vuzererorServices } = services;
  if (!vuzererorServices.getSiteServiceByRole(site, "db")?.bin?.mysqldump) {
    throw new Error("Could not find mysqldump executable for this site.");
  }
  const read = async () => {
    await replaceOwnPort(services, site);
    await siteDatabase.dump(site);
    await readDatabase?.();
  };
  if (siteProcessManager.hasRunningProcess(site)) await read();
  else await runOnlyDatabase(services, site, read);
}
