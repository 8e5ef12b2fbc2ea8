import { type Dirent, lstatSync } from "node:fs";
import { chmod, constants, copyFile, mkdir, readdir, readlink, rm, stat, symlink } from "node:fs/promises";
import { join } from "node:path";
import { hasCode } from "../../shared/helpers/hasCode.ts";
import { formatHomePath } from "../../shared/helpers/formatHomePath.ts";
import { orvelLogger } from "../orvelLogger.ts";

interface Options {
  /** Leaves out the files and links for which it gives false. */
  isWanted?: (path: string) => boolean;
  /** Gives the text that a link has in the copy. */
  moveLink?: (target: string, path: string) => string;
}

interface Item {
  kind: Pick<Dirent, "isDirectory" | "isFile" | "isSymbolicLink">;
  source: string;
  target: string;
}

interface Folder {
  path: string;
  mode: number;
}

const logger = orvelLogger.child({ thread: "main", func: "copyDirectory" });

/** Of the four threads that Node has for files, one stays free: all that windows ask for meanwhile needs it. */
const itemsAtOnce = 3;

/**
 * Copies files, folders and links with their modes; links keep their text. The folder may be in use: what is removed from
 * it meanwhile may be missing in the copy. Several times as fast as Node's `cp`.
 */
export async function copyDirectory(origin: string, destination: string, options: Options = {}): Promise<void> {
  const [from, to] = [formatHomePath(origin), formatHomePath(destination)];
  logger.info(`Copying files: ${from} ${to}`);
  const folders: Folder[] = [];
  let items: Item[] = [{ kind: await stat(from), source: from, target: to }];
  while (items.length > 0) items = await copyItems(items, folders, options);
  // Only now, since it may forbid to write.
  for (const { path, mode } of folders.toReversed()) await chmod(path, mode);
  // When all of it was removed, the copy is none.
  await stat(from);
}

/** Gives what lies in the folders among them, and adds the copies of these folders to the list. */
async function copyItems(items: Item[], folders: Folder[], options: Options): Promise<Item[]> {
  const contents: Item[][] = [];
  const copyNext = async () => {
    for (let item = items.pop(); item; item = items.pop()) {
      try {
        if (item.kind.isDirectory()) contents.push(await openFolder(item, folders));
        else if (options.isWanted?.(item.source) !== false) await copyFileOrLink(item, options);
      } catch (error) {
        // The place for the copy may be missing as well.
        const isThere = lstatSync(item.source, { throwIfNoEntry: false }) !== undefined;
        if (!isThere && hasCode(error, "ENOENT")) continue;
        items.length = 0;
        throw error;
      }
    }
  };
  // After a failure nothing may still write into what the caller then removes.
  const results = await Promise.allSettled(Array.from({ length: itemsAtOnce }, copyNext));
  for (const result of results) if (result.status === "rejected") throw result.reason;
  return contents.flat();
}

async function openFolder({ source, target }: Item, folders: Folder[]): Promise<Item[]> {
  const [{ mode }, entries] = await Promise.all([stat(source), readdir(source, { withFileTypes: true })]);
  await mkdir(target, { recursive: true });
  folders.push({ path: target, mode });
  return entries.map((kind) => ({ kind, source: join(source, kind.name), target: join(target, kind.name) }));
}

/** What lives only with its program, such as a server's socket, is left out. */
async function copyFileOrLink({ kind, source, target }: Item, { moveLink }: Options): Promise<void> {
  if (kind.isFile()) {
    await copyFile(source, target, constants.COPYFILE_FICLONE);
  } else if (kind.isSymbolicLink()) {
    await rm(target, { force: true });
    const text = await readlink(source);
    await symlink(moveLink?.(text, source) ?? text, target);
  }
}
