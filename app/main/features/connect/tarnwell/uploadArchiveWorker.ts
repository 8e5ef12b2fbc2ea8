import { once } from "node:events";
import { request as requestOpenly, type IncomingMessage } from "node:http";
import { request as requestSecurely } from "node:https";
import { buffer } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import { createGzip } from "node:zlib";
import { create } from "tar";
import type { SyncInstructions } from "../../../../shared/types/ConnectManifest.ts";
import type { SiteMessage } from "../../../../shared/types/SiteMessage.ts";
import { startWorker } from "../../../platform/workers/startWorker.ts";
import { countBytes } from "./countBytes.ts";
import { PushedContent } from "./PushedContent.ts";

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
  /** Then somebody else has answered, such as the network of a hotel before people have signed in there. */
  isWebPage: boolean;
}

const pieceSize = 256 * 1024;
/** The platform may have to store what it got before it answers. */
const patienceMs = 10 * 60_000;

/** Packs what a push brings to Tarnwell while it is sent, so it takes no room here. */
startWorker<UploadJob>("uploadArchiveWorker", async (job, logger) => {
  const { url, publicFolder, syncInstructions, dump, siteId, message } = job;
  const content = new PushedContent(publicFolder, syncInstructions, dump, logger);
  const size = content.measure();
  const archive = create({ portable: true }, [content.readEntries()]);

  const request = (url.startsWith("https:") ? requestSecurely : requestOpenly)(url, { method: "PUT" });
  request.setTimeout(patienceMs, () => request.destroy(new Error("Tarnwell does not answer.")));
  const answered = once(request, "response") as Promise<[IncomingMessage]>;
  const sending = pipeline(archive, gatherPieces, countBytes(siteId, message, size), createGzip(), request);
  const failure = sending.then(
    () => undefined,
    (error: unknown) => error,
  );
  try {
    const [response] = await answered;
    const { headers, statusCode = 0, statusMessage = "" } = response;
    const isAccepted = statusCode < 300;
    const { length } = isAccepted ? await buffer(response) : { length: 0 };
    // The platform has nothing to say, but may call that a page.
    const isWebPage = length > 0 && (headers["content-type"] ?? "").startsWith("text/html");
    // The platform may refuse the archive before it has all of it. But what it accepts has to be whole.
    if (isAccepted && !isWebPage) await sending;
    return { status: statusCode, statusMessage, isWebPage } satisfies UploadResult;
  } catch (error) {
    // If the archive can't be made, the request only tells that it has ended.
    throw (await failure) ?? error;
  }
});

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
