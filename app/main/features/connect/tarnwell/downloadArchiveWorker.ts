import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { ReadableStream } from "node:stream/web";
import { describeReason } from "../../../../node/describeReason.ts";
import type { SiteMessage } from "../../../../shared/types/SiteMessage.ts";
import { startWorker } from "../../../platform/workers/startWorker.ts";
import { countBytes } from "./countBytes.ts";
import { unpackPull } from "./unpackPull.ts";

export interface DownloadJob {
  /** It needs no credentials. */
  url: string;
  /** Doesn't exist yet. */
  folder: string;
  siteId: string;
  /** What the site shows meanwhile. */
  message: SiteMessage;
}

/** Unpacks an archive from Tarnwell while it arrives, so it takes no room itself. */
startWorker<DownloadJob>("downloadArchiveWorker", async ({ url, folder, siteId, message }, logger) => {
  const { body, headers, ok, status } = await fetch(url);
  if (!ok || !body) throw new Error(`Tarnwell has refused the download with HTTP ${status}.`);
  const size = Number(headers.get("content-length")) || undefined;
  const archive = countBytes(siteId, message, size);
  // If this fails, so does whoever reads the archive.
  pipeline(Readable.fromWeb(body as ReadableStream), archive).catch(() => {});
  try {
    await unpackPull(archive, folder, logger);
  } catch (error) {
    const reason = describeReason(error).replace(/^TAR_\w+: /, "");
    throw new Error(`The archive from Tarnwell can't be used: ${reason}`, { cause: error });
  }
  return { isDone: true };
});
