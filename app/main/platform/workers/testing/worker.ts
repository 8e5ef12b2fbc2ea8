import { existsSync, writeFileSync } from "node:fs";
import { setTimeout as delay } from "node:timers/promises";
import { endpoints } from "../../../../shared/constants/endpoints.ts";
import { Site } from "../../../../shared/models/Site.ts";
import { processContext } from "../../../../shared/processContext.ts";
import { SiteData } from "../../../sites/registry/SiteData.ts";
import { startWorker } from "../startWorker.ts";
import { workerAppState } from "../workerAppState.ts";

/** Does what the test's job says, then answers with details about its process. */
startWorker(
  "testWorker",
  async (job: {
    fail?: string;
    exit?: number;
    messages?: object[];
    loadAddon?: string;
    waitMs?: number;
    siteId?: string;
    /** A file that comes when the worker has found out that it was let go, and goes on. */
    note?: string;
  }) => {
    process.once("disconnect", () => setTimeout(() => job.note && writeFileSync(job.note, ""), 300));
    for (const message of job.messages ?? []) process.send!(message);
    if (job.waitMs) await delay(job.waitMs);
    if (job.fail) throw new Error(job.fail);
    if (job.exit !== undefined) process.exit(job.exit);
    if (job.loadAddon) await import(job.loadAddon);
    const { appStatePath } = JSON.parse(process.env.workerProcessExtras!) as { appStatePath: string };
    const { siteId } = job;
    return {
      endpoints,
      sites: siteId && [Site.find(siteId), new Site({ id: siteId }), SiteData.getSite(siteId), SiteData.getSites()],
      processContext,
      workerAppState,
      appStatePath,
      hadAppStateFile: existsSync(appStatePath),
      arguments: process.argv.slice(2),
      environment: process.env,
    };
  },
);
