import { lstatSync, readdirSync, rmdirSync, unlinkSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { basename, dirname, join, relative } from "node:path";
import { createShortId } from "../../../node/createShortId.ts";
import { copyDirectory } from "../../../node/files/copyDirectory.ts";
import { moveOnto, putInPlace } from "../../../node/files/putInPlace.ts";
import { addName, type Path, readFolder } from "../../../node/files/readFolder.ts";
import { pauseOften } from "../../../node/pauseOften.ts";

/** Files and folders of a site that a change replaces. */
export interface OldFiles {
  /** Where they are kept. It lies in the site's own folder, so that they get there and back by renaming. */
  folder: string;
  places: Place[];
}

interface Place {
  path: string;
  /** Missing when nothing was there. */
  keptPath?: string;
}

/** WordPress and this application write into these. All others are replaced as a whole, so a hard link keeps them. */
const rewrittenFiles = [".htaccess", "wp-config.php"];

/** Finds out what has to come back if the change fails. Nothing moves yet. People find it in the trash by its name. */
export function findOldFiles(siteFolder: string, paths: string[], name = basename(siteFolder)): OldFiles {
  const folder = join(siteFolder, `${name} set aside ${createShortId()}`);
  const places = paths.map((path) =>
    isThere(path) ? { path, keptPath: join(folder, relative(siteFolder, path)) } : { path: findMissing(path) },
  );
  return { folder, places };
}

/** Leaves their places empty, or with `inPlace` as they are. Takes hardly any room on the disk. */
export async function keepOldFiles({ folder, places }: OldFiles, inPlace: boolean): Promise<void> {
  // On a full disk the way back could not make it.
  if (places.length > 0) await mkdir(folder);
  for (const { path, keptPath } of places) {
    if (!keptPath) continue;
    await mkdir(dirname(keptPath), { recursive: true });
    if (inPlace) await putInPlace(keptPath, (copy) => copyDirectory(path, copy, { isShared }));
    else await moveOnto(path, keptPath);
  }
}

/** What the change has made comes to lie in `folder`. May be called again when it was cut short. */
export async function putBackOldFiles({ folder, places }: OldFiles): Promise<void> {
  for (const { path, keptPath } of places) {
    const isKept = keptPath !== undefined && isThere(keptPath);
    if (keptPath && !isKept) {
      // It has never moved, or is back already.
      if (isThere(path)) continue;
      throw new Error(`${path} is missing. Is its drive connected?`);
    }
    if (isThere(path)) {
      await mkdir(folder, { recursive: true });
      await moveOnto(path, join(folder, `unfinished ${createShortId()} ${basename(path)}`));
    }
    if (isKept) await moveOnto(keptPath, path);
  }
}

/**
 * Deletes all files but those that people have saved since then, and the folder if there are none. What a pull has brought
 * has its old time, and what was there before is shared with the copy that is back in its place.
 */
export async function keepNewWork(folder: Path, sinceMs: number): Promise<void> {
  if (!isThere(folder)) return;
  for (const item of await readFolder(folder)) {
    await pauseOften();
    const path = addName(folder, item.name);
    if (item.isDirectory()) {
      await keepNewWork(path, sinceMs);
      continue;
    }
    const status = lstatSync(path, { throwIfNoEntry: false });
    // People have deleted it meanwhile.
    if (!status) continue;
    const { mtimeMs, nlink, size } = status;
    const isNewWork = item.isFile() && isShared(String(path)) && nlink === 1 && size > 0 && mtimeMs >= sinceMs;
    if (!isNewWork) unlinkSync(path);
  }
  if (readdirSync(folder).length === 0) rmdirSync(folder);
}

export const isShared = (path: string) => !rewrittenFiles.includes(basename(path));

/** Also true for links that lead nowhere. Throws when nobody may look, since the file may well be there. */
const isThere = (path: Path) => lstatSync(path, { throwIfNoEntry: false }) !== undefined;

/** The outermost folder that is missing, which goes with all that the change puts into it. */
function findMissing(path: string): string {
  const parent = dirname(path);
  return isThere(parent) ? path : findMissing(parent);
}
