import { open } from "node:fs/promises";
import { hasCode } from "../../../../shared/helpers/hasCode.ts";
import type { SiteMessage } from "../../../../shared/types/SiteMessage.ts";
import { startWorker } from "../../../platform/workers/startWorker.ts";
import type { WorkerMessage } from "../../../platform/workers/workerFork.ts";
import { NoSpaceError, unpackArchive } from "./unpackArchive.ts";

export interface UnpackJob {
  archivePath: string;
  /** Empty. */
  folder: string;
  siteId: string;
  /** The message that windows show while this is at work. */
  message: SiteMessage;
}

export interface UnpackResult {
  /** How much space was missing to unpack the archive. 0 if that is unknown. */
  missingBytes?: number;
}

const progressIntervalMs = 100;

startWorker<UnpackJob>("unpackArchiveWorker", async ({ archivePath, folder, siteId, message }, logger) => {
  let nextProgressMs = 0;
  try {
    await unpackArchive(archivePath, folder, {
      logger,
      showProgress: (progress) => {
        if (performance.now() < nextProgressMs) return;
        nextProgressMs = performance.now() + progressIntervalMs;
        process.send!({ siteID: siteId, siteMessage: { ...message, ...progress } } satisfies WorkerMessage);
      },
    });
    await waitForDisk(folder);
    return {} satisfies UnpackResult;
  } catch (error) {
    if (error instanceof NoSpaceError) return { missingBytes: error.missingBytes } satisfies UnpackResult;
    // Others have filled the disk meanwhile, or the archive has. Only zip archives tell how large their content is.
    if (hasCode(error, "ENOSPC", "EDQUOT")) return { missingBytes: 0 } satisfies UnpackResult;
    throw error;
  }
});

/** Otherwise, the main process would wait for all these files when it saves its next record. */
async function waitForDisk(folder: string): Promise<void> {
  // Windows flushes no folders, and there a record doesn't wait for other files.
  if (process.platform === "win32") return;
  await using handle = await open(folder);
  await handle.sync();
}
