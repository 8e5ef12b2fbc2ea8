import { stat } from "node:fs/promises";
import { join } from "node:path";
import type { ConnectFileInfo } from "../../../../shared/types/ConnectManifest.ts";

/** One by one takes four times as long. With more, requests from windows would wait for a slow disk. */
const filesAtOnce = 64;

/** Gives nothing for files that are missing or can't be read. Links count as what they lead to. */
export async function readFiles(publicFolder: string, paths: string[]): Promise<(ConnectFileInfo | undefined)[]> {
  const files: (ConnectFileInfo | undefined)[] = [];
  for (let start = 0; start < paths.length; start += filesAtOnce) {
    const batch = paths.slice(start, start + filesAtOnce);
    files.push(...(await Promise.all(batch.map((path) => readFile(publicFolder, path)))));
  }
  return files;
}

async function readFile(publicFolder: string, path: string): Promise<ConnectFileInfo | undefined> {
  const status = await stat(join(publicFolder, path)).catch(() => undefined);
  if (!status) return undefined;
  const { mtimeMs, size } = status;
  return { type: status.isDirectory() ? "d" : "-", path, size, mtime: Math.floor(mtimeMs / 1000) };
}
