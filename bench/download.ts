/*
 * Downloads the same 500 MB from a local server, in turns with curl and with the application's own
 * queue, which runs in a child process. `compare` collects the raw results of all turns, and each
 * of the two measurements calls it anew and takes from it what it needs: the median times, or the
 * highest growth in memory.
 */
import { execFile, fork } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Readable } from "node:stream";
import { promisify } from "node:util";
import { median, type Measurement } from "./Measurement.ts";

const runs = 7;
/**
 * The server sends this one buffer 500 times, which makes 500 MB without holding that much in
 * memory.
 */
const chunk = Buffer.alloc(1_000_000, "orvel");
const chunkCount = 500;

interface Download {
  tookMs: number;
  grownMb: number;
}

async function downloadInQueue(url: string, dest: string): Promise<Download> {
  const env = { ...process.env, ORVELWP_LOG_LEVEL: "error" };
  // A new process for each download, so that memory kept from an earlier one doesn't count as
  // already in use. It sends its result as a single message.
  const child = fork(join(import.meta.dirname, "downloadInQueue.ts"), [url, dest], { env });
  const [result] = (await once(child, "message")) as [Download];
  return result;
}

async function downloadWithCurl(url: string, dest: string): Promise<number> {
  // The file goes to `dest`, so the standard output holds nothing but the time in seconds: 0.25
  // becomes 250 ms.
  const args = ["--silent", "--output", dest, "--write-out", "%{time_total}", url];
  return Number((await promisify(execFile)("curl", args)).stdout) * 1000;
}

/** Takes turns, so that other load on the machine affects both. */
async function compare(): Promise<{ queue: Download[]; curlMs: number[] }> {
  const folder = await mkdtemp(join(tmpdir(), "orvel-"));
  const server = createServer((request, response) => {
    // Set for HEAD as well, because the child asks for the length before it downloads.
    response.setHeader("content-length", chunk.length * chunkCount);
    if (request.method === "HEAD") response.end();
    else Readable.from(Array.from({ length: chunkCount }, () => chunk)).pipe(response);
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;

  const queue: Download[] = [];
  const curlMs: number[] = [];
  const file = join(folder, "file");
  for (let run = 0; run < runs; run++) {
    curlMs.push(await downloadWithCurl(url, file));
    // Otherwise the disk would still be busy with it during the next download.
    await rm(file);
    queue.push(await downloadInQueue(url, file));
    await rm(file);
  }
  // `close` only stops new connections; those that are kept alive would hold the server open.
  server.close().closeAllConnections();
  await rm(folder, { recursive: true });
  return { queue, curlMs };
}

export const download: Measurement[] = [
  {
    name: "Download of 500 MB, against curl",
    unit: "ms",
    limit: 2,
    async measure() {
      const { queue, curlMs } = await compare();
      return { ours: median(queue.map(({ tookMs }) => tookMs)), bare: median(curlMs) };
    },
  },
  {
    name: "Memory for the download of 500 MB, against the 50 MB it may take",
    unit: "MB",
    limit: 1,
    async measure() {
      const { queue } = await compare();
      // The highest growth and not the median, so a single run above 50 MB is enough to exceed the
      // allowance.
      return { ours: Math.max(...queue.map(({ grownMb }) => grownMb)), bare: 50 };
    },
  },
];
