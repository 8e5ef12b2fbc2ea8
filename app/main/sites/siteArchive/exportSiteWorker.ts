import { rmSync } from "node:fs";
import { basename, dirname } from "node:path";
import { hasCode } from "../../../shared/helpers/hasCode.ts";
import { Site } from "../../../shared/models/Site.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import { AddonLoaderService } from "../../platform/addons/AddonLoaderService.ts";
import { startWorker } from "../../platform/workers/startWorker.ts";
import { workerAppState } from "../../platform/workers/workerAppState.ts";
import type { WorkerMessage } from "../../platform/workers/workerFork.ts";
import { Exporter } from "./Exporter.ts";

export interface ExportJob {
  site: SiteJSON;
  /** Of the files, if the site itself has others. Then it shows no progress. */
  folder?: string;
  filter: string;
  /** Where the archive will be. */
  outputPath: string;
  /** Where to write it, in a folder of its own. */
  unfinishedPath: string;
  /** Whether add-ons want to choose the files. */
  needsAddons: boolean;
}

startWorker<ExportJob>("exportSiteWorker", async (job, logger) => {
  const unfinishedFolder = dirname(job.unfinishedPath);
  // When the application has ended, nobody else does this.
  process.once("exit", (code) => {
    if (code !== 0) rmSync(unfinishedFolder, { recursive: true, force: true });
  });
  if (job.needsAddons) loadAddons();
  const site = new Site(job.site);
  const exporter = new Exporter({
    site,
    folder: job.folder ?? site.longPath,
    dest: job.unfinishedPath,
    ignoredPatterns: job.filter,
    foreignPaths: [job.outputPath, unfinishedFolder],
    showProgress: (siteMessage) => {
      if (!job.folder) process.send!({ siteID: site.id, siteMessage } satisfies WorkerMessage);
    },
    logger,
  });
  await exporter.run().catch((error: unknown) => {
    throw explain(error);
  });
  return true;
});

function loadAddons(): void {
  const loader = new AddonLoaderService({});
  for (const { addonDir, main } of workerAppState.loadedAddons ?? []) {
    if (main) loader._loadAddon(dirname(addonDir), basename(addonDir));
  }
}

/** In words for people. */
function explain(error: unknown): unknown {
  if (hasCode(error, "ENOSPC", "EDQUOT")) return new Error("The disk is full.", { cause: error });
  const { path } = error as NodeJS.ErrnoException;
  if (path && hasCode(error, "EACCES", "EPERM")) return new Error(`${path} can't be read.`, { cause: error });
  return error;
}
