import { existsSync, lstatSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { basename, dirname, join, relative } from "node:path";
import { IGNORE_FILE_NAME } from "../../../../shared/constants/backup.ts";
import { copyDirectory } from "../../../../node/files/copyDirectory.ts";
import { isShared } from "../../../sites/undo/oldFiles.ts";
import { readIgnoredFiles } from "./readIgnoredFiles.ts";

/**
 * Adds to the restored content of a site what its backups leave out, now or when this one was made: nothing else has it. It
 * takes no room, since the old content shares the files. What the backup brings itself stays, also a link or a file in the
 * place of a folder: a link may lead to what is not the site's. `hasFiles` tells whether the backup has more than a database.
 */
export async function keepIgnoredFiles(
  siteFolder: string,
  names: string[],
  newContent: string,
  hasFiles = true,
): Promise<void> {
  const ignoreFiles = [siteFolder, newContent].map((folder) => join(folder, IGNORE_FILE_NAME));
  const filters = ignoreFiles.filter((path) => existsSync(path)).map((path) => readIgnoredFiles(path, siteFolder));
  // Whoever left out all files left out the list of patterns too, and may have another one by now.
  if (!hasFiles) filters.push(() => true);
  const toNew = (path: string) => join(newContent, relative(siteFolder, path));
  const isLacking = (path: string) => {
    const present = lstatSync(toNew(path), { throwIfNoEntry: false });
    return !present || (present.isDirectory() && isFolder(path));
  };

  const visit = async (folder: string, entries: string[]): Promise<void> => {
    const ignored = new Set(entries.filter((name) => filters.some((isIgnored) => isIgnored(join(folder, name)))));
    if (ignored.size > 0) {
      const isInIgnored = (path: string) => path === folder || dirname(path) !== folder || ignored.has(basename(path));
      await copyDirectory(folder, toNew(folder), {
        isShared,
        isWanted: (path) => isInIgnored(path) && isLacking(path),
      });
    }
    for (const name of entries) {
      const path = join(folder, name);
      if (!ignored.has(name) && isFolder(path) && isLacking(path)) await visit(path, await readdir(path));
    }
  };
  await visit(siteFolder, names);
}

const isFolder = (path: string) => lstatSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false;
