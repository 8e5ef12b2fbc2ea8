import { linkSync, rmSync } from "node:fs";
import { open } from "node:fs/promises";
import { hasCode } from "../../../shared/helpers/hasCode.ts";
import { replaceFile } from "../../../node/files/replaceFile.ts";

/** The number of the last write, by path. */
const lastWrites = new Map<string, number>();
let writes = 0;

/** Where the last version of a record is that has surely reached the disk, until a newer one has too. */
export const getEarlierVersion = (path: string) => `${path}.earlier`;

/**
 * Replaces a record that must survive a power failure. After one, some file systems have the renamed file but not its
 * content. To wait for the disk would prevent that, but on a busy disk it would hold up the whole process for a long
 * time. So the earlier version stays meanwhile, and the next start takes it if the new one is damaged.
 */
export function replaceRecord(path: string, content: string, mode: number | undefined): void {
  try {
    linkSync(path, getEarlierVersion(path));
  } catch (error) {
    // One that is there already is older, and safe. Otherwise there is no earlier version, or no way to keep it.
    if (!hasCode(error, "EEXIST")) return replaceFile(path, content, { mode, flush: true });
  }
  replaceFile(path, content, { mode });
  lastWrites.set(path, ++writes);
  // When the disk fails, the earlier version stays.
  waitForDisk(path, writes).catch(() => undefined);
}

async function waitForDisk(path: string, write: number): Promise<void> {
  await using file = await open(path, "r+");
  await file.sync();
  // The earlier version is deleted without waiting, so that no other write comes between.
  if (lastWrites.get(path) === write) rmSync(getEarlierVersion(path), { force: true });
}
