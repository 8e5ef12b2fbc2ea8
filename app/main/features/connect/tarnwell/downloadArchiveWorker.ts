import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { ReadableStream } from "node:stream/web";
import type { SiteMessage } from "../../../../shared/types/SiteMessage.ts";
import { unpack } from "../../../platform/downloads/unpack.ts";
import { startWorker } from "../../../platform/workers/startWorker.ts";
import { countBytes } from "./countBytes.ts";

export interface DownloadJob {
  /** It needs no credentials. */
  url: string;
  /** Doesn't exist yet. */
  folder: string;
  siteId: string;
  /** What the site shows meanwhile. */
  message: SiteMessage;
}

/** Unpacks an archive of the older hosting platform while it arrives, so it takes no room itself. */
startWorker<DownloadJob>("downloadArchiveWorker", async ({ url, folder, siteId, message }) => {
  const { body, headers, ok, status } = await fetch(url);
  if (!ok || !body) throw new Error(`Tarnwell has refused the download with HTTP ${status}.`);
  const size = Number(headers.get("content-length")) || undefined;
  const archive = countBytes(siteId, message, size);
  // If this fails, so does whoever reads the archive.
  pipeline(Readable.fromWeb(body as ReadableStream), archive).catch(() => {});
  await unpack(archive, folder, { isPackage: false });
  return { isDone: true };
});
