import { once } from "node:events";
import { createReadStream, readFileSync, statSync } from "node:fs";
import { request as requestOpenly, type IncomingMessage } from "node:http";
import { request as requestSecurely } from "node:https";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { createGzip } from "node:zlib";
import { create, WriteEntry } from "tar";
import type { SyncInstructions } from "../../../../shared/types/ConnectManifest.ts";
import type { SiteMessage } from "../../../../shared/types/SiteMessage.ts";
import { startWorker } from "../../../platform/workers/startWorker.ts";
import { countBytes } from "./countBytes.ts";

export interface UploadJob {
  /** Signed for a request without headers of its own. */
  url: string;
  publicFolder: string;
  syncInstructions: SyncInstructions;
  /** Only when the database is pushed. */
  dump: string | undefined;
  siteId: string;
  /** What the site shows meanwhile. */
  message: SiteMessage;
}

export interface UploadResult {
  status: number;
  statusMessage: string;
}

const headerSize = 768;
const pieceSize = 256 * 1024;
/** The platform may have to store what it got before it answers. */
const patienceMs = 10 * 60_000;

/** Packs what a push brings to the older hosting platform while it is sent, so it takes no room here. */
startWorker<UploadJob>("uploadArchiveWorker", async (job, logger) => {
  const { url, publicFolder, syncInstructions, dump, siteId, message } = job;
  const manifest = Buffer.from(JSON.stringify(syncInstructions));
  const workingFiles = [new WriteEntry({ path: ".connect-manifest.json", mode: 0o600 }, manifest)];
  let size = headerSize + manifest.length;
  for (const path of syncInstructions.add) {
    const found = statSync(join(publicFolder, path), { throwIfNoEntry: false });
    if (found) size += headerSize + found.size;
    else logger.warn(`Could not stat entry: ${path}`);
  }
  if (dump) {
    const { size: dumpSize } = statSync(dump);
    size += headerSize + dumpSize;
    const header = { path: ".connect-push.sql", mode: 0o600, size: dumpSize };
    workingFiles.push(new WriteEntry(header, createReadStream(dump)));
  }
  const archive = create({ portable: true }, [readEntries(publicFolder, syncInstructions.add), ...workingFiles]);

  const request = (url.startsWith("https:") ? requestSecurely : requestOpenly)(url, { method: "PUT" });
  request.setTimeout(patienceMs, () => request.destroy(new Error("Tarnwell does not answer.")));
  const answered = once(request, "response") as Promise<[IncomingMessage]>;
  const sending = pipeline(archive, gatherPieces, countBytes(siteId, message, size), createGzip(), request);
  const failure = sending.then(
    () => undefined,
    (error: unknown) => error,
  );
  try {
    // The platform may refuse the archive before it has all of it.
    const [{ statusCode = 0, statusMessage = "" }] = await answered;
    return { status: statusCode, statusMessage } satisfies UploadResult;
  } catch (error) {
    // If the archive can't be made, the request only tells that it has ended.
    throw (await failure) ?? error;
  }
});

/** Follows links, as the list of files does: on the platform, a link to a folder of this computer would lead nowhere. */
function* readEntries(folder: string, paths: string[]): Generator<WriteEntry> {
  for (const path of paths) {
    const place = join(folder, path);
    const found = statSync(place);
    const { mtime, size } = found;
    const mode = found.mode & 0o777;
    if (found.isDirectory()) yield new WriteEntry({ path, type: "Directory", mode });
    else if (size < pieceSize) yield new WriteEntry({ path, mode, mtime }, readFileSync(place));
    // Logs may grow meanwhile.
    else yield new WriteEntry({ path, mode, mtime, size }, createReadStream(place, { end: size - 1 }));
  }
}

/** Small files give pieces of a few bytes, and each would have to wait for the compression. */
async function* gatherPieces(source: AsyncIterable<Uint8Array>): AsyncGenerator<Buffer> {
  let pieces: Uint8Array[] = [];
  let size = 0;
  for await (const piece of source) {
    pieces.push(piece);
    size += piece.length;
    if (size < pieceSize) continue;
    yield Buffer.concat(pieces);
    pieces = [];
    size = 0;
  }
  yield Buffer.concat(pieces);
}
