import { Transform } from "node:stream";
import type { SiteMessage } from "../../../../shared/types/SiteMessage.ts";
import type { WorkerMessage } from "../../../platform/workers/workerFork.ts";

const intervalMs = 100;
const toMegabytes = (bytes: number) => Math.round(bytes / 1_000_000);

/** In a worker: passes everything on, and shows on the site how much that was. Nobody may know the whole size yet. */
export function countBytes(siteID: string, message: SiteMessage, size: number | undefined): Transform {
  let bytes = 0;
  let nextMs = 0;
  const show = () => {
    const progress = size ? { itemSize: toMegabytes(size), progress: (bytes / size) * 100 } : { stripes: true };
    const siteMessage = { ...message, downloaded: toMegabytes(bytes), ...progress };
    process.send!({ siteID, siteMessage } satisfies WorkerMessage);
  };
  return new Transform({
    transform(chunk: Uint8Array, _encoding, callback) {
      bytes += chunk.length;
      if (performance.now() >= nextMs) {
        nextMs = performance.now() + intervalMs;
        show();
      }
      callback(null, chunk);
    },
    flush(callback) {
      show();
      callback();
    },
  });
}
