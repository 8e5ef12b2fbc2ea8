import type { Dirent } from "node:fs";
import { chmod, constants, copyFile, mkdir, readdir, readlink, rm, stat, symlink } from "node:fs/promises";
import { join } from "node:path";
import { formatHomePath } from "../../../shared/helpers/formatHomePath.ts";
import { orvelLogger } from "../orvelLogger.ts";

const logger = orvelLogger.child({ thread: "main", func: "copyDirectory" });

/** Copies files, folders and links with their modes; links keep their text. Several times as fast as Node's `cp`. */
export async function copyDirectory(origin: string, destination: string): Promise<void> {
  const [from, to] = [formatHomePath(origin), formatHomePath(destination)];
  logger.info(`Copying files: ${from} ${to}`);
  await copyFolder(from, to);
}

async function copyFolder(from: string, to: string): Promise<void> {
  const [{ mode }, entries] = await Promise.all([stat(from), readdir(from, { withFileTypes: true })]);
  await mkdir(to, { recursive: true });
  await Promise.all(entries.map((entry) => copyEntry(entry, from, to)));
  for (const entry of entries) {
    if (entry.isDirectory()) await copyFolder(join(from, entry.name), join(to, entry.name));
  }
  // Only now, since it may forbid to write.
  await chmod(to, mode);
}

/** Folders come later, and what lives only with its program, such as a server's socket, is left out. */
async function copyEntry(entry: Dirent, from: string, to: string): Promise<void> {
  const [source, target] = [join(from, entry.name), join(to, entry.name)];
  if (entry.isFile()) {
    await copyFile(source, target, constants.COPYFILE_FICLONE);
  } else if (entry.isSymbolicLink()) {
    await rm(target, { force: true });
    await symlink(await readlink(source), target);
  }
}
