import { createHash } from "node:crypto";
import { createWriteStream } from "node:fs";
import { addAbortSignal, Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { ReadableStream } from "node:stream/web";
import type { Response } from "undici";
import { type Progress, withProgress } from "../../../shared/helpers/withProgress.ts";
import type { DownloadItem } from "../../../shared/types/DownloadItem.ts";
import { createBufferCollector } from "./createBufferCollector.ts";
import { putInPlace } from "../../../node/files/putInPlace.ts";
import { unpack } from "./unpack.ts";

export class HashMismatchError extends Error {
  override readonly name = "HashMismatchError";
  readonly expected: string;
  readonly received: string;

  constructor(expected: string, received: string) {
    super("The downloaded file is not the expected one.");
    this.expected = expected;
    this.received = received;
  }
}

interface Options {
  signal: AbortSignal;
  onProgress: (progress: Progress) => void;
}

/** Saves a server's response to its destination, but only when it is complete and its hash is correct. */
export async function receiveFile(
  response: Response,
  { dest, extract, md5Hash, size }: Pick<DownloadItem, "dest" | "extract" | "md5Hash" | "size">,
  { signal, onProgress }: Options,
): Promise<void> {
  if (!response.ok || !response.body) {
    await response.body?.cancel();
    throw new Error(`The server answered with status ${response.status}.`);
  }
  // Unpacking makes the data several times larger, so read archives in smaller chunks.
  const highWaterMark = extract ? 64 * 1024 : 1024 * 1024;
  const body = addAbortSignal(signal, Readable.fromWeb(response.body as ReadableStream, { highWaterMark }));
  let hasBrokenOff = false;
  body.on("error", (error) => {
    // `fetch` reports every connection failure as a `TypeError`.
    hasBrokenOff = error instanceof TypeError;
  });
  const length = Number(response.headers.get("content-length")) || size;
  try {
    await putInPlace(dest, async (path) => {
      const hash = createHash("md5");
      // Adding `data` listeners would start the stream before anything reads it.
      body.pause();
      withProgress(body, length, 50).on("progress", onProgress);
      body.on("data", createBufferCollector(4 * highWaterMark));
      if (md5Hash) body.on("data", (chunk: Buffer) => hash.update(chunk));

      if (extract) await unpack(body, path);
      else await pipeline(body, createWriteStream(path, { highWaterMark }));

      const received = hash.digest("hex");
      if (md5Hash && received !== md5Hash) throw new HashMismatchError(md5Hash, received);
      signal.throwIfAborted();
    });
  } catch (error) {
    if (hasBrokenOff) throw new Error("The connection ended before the whole file had come.", { cause: error });
    throw error;
  } finally {
    body.destroy();
  }
}
