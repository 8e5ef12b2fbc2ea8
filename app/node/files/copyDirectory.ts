import { chmodSync, type Dirent, linkSync, lstatSync, mkdirSync, statSync, utimesSync } from "node:fs";
import { constants, copyFile, readlink, rm, stat, symlink } from "node:fs/promises";
import { hasCode } from "../../shared/helpers/hasCode.ts";
import { formatHomePath } from "../../shared/helpers/formatHomePath.ts";
import { orvelLogger } from "../orvelLogger.ts";
import { pauseOften } from "../pauseOften.ts";
import { waitForAll } from "../waitForAll.ts";
import { addName, type Path, readFolder } from "./readFolder.ts";

interface Options {
  /** What this returns false for is left out. */
  isWanted?: (path: string) => boolean;
  /** The copy gets hard links to these files, which take no room. Whoever writes into one changes both. */
  isShared?: (path: string) => boolean;
  /** Returns the target that a link has in the copy. */
  moveLink?: (target: string, path: string) => string;
}

interface Item {
  kind: Pick<Dirent, "isDirectory" | "isFile" | "isSymbolicLink">;
  source: Path;
  target: Path;
}

interface Folder {
  path: Path;
  mode: number;
}

const logger = orvelLogger.child({ thread: "main", func: "copyDirectory" });

/** Node has four threads for file operations. Keep one free, because requests from windows need it in the meantime. */
const itemsAtOnce = 3;

/**
 * Copies files, folders and links with their permissions, and files with their times; link targets stay as they are. The
 * folder may be in use: files that are removed during the copy may be missing in it. Several times as fast as Node's `cp`.
 */
export async function copyDirectory(origin: string, destination: string, options: Options = {}): Promise<void> {
  const [from, to] = [formatHomePath(origin), formatHomePath(destination)];
  logger.info(`Copying files: ${from} ${to}`);
  const folders: Folder[] = [];
  let items: Item[] = [{ kind: await stat(from), source: from, target: to }];
  while (items.length > 0) items = await copyItems(items, folders, options);
  // Set the permissions of the folders last, because they may forbid writing.
  for (const { path, mode } of folders.toReversed()) {
    await pauseOften();
    chmodSync(path, mode);
  }
  // Fails if the whole folder was removed during the copy.
  await stat(from);
}

/** Copies the items. Adds new folders to `folders`, and returns what they contain, to be copied next. */
async function copyItems(items: Item[], folders: Folder[], options: Options): Promise<Item[]> {
  const contents: Item[][] = [];
  const copyNext = async () => {
    for (let item = items.pop(); item; item = items.pop()) {
      try {
        if (options.isWanted?.(String(item.source)) === false) continue;
        if (item.kind.isDirectory()) contents.push(await openFolder(item, folders));
        else await copyFileOrLink(item, options);
      } catch (error) {
        // The error may also mean that the destination is missing, so check the source.
        const isThere = lstatSync(item.source, { throwIfNoEntry: false }) !== undefined;
        if (!isThere && hasCode(error, "ENOENT")) continue;
        items.length = 0;
        throw error;
      }
    }
  };
  await waitForAll(Array.from({ length: itemsAtOnce }, copyNext));
  return contents.flat();
}

async function openFolder({ source, target }: Item, folders: Folder[]): Promise<Item[]> {
  const entries = await readFolder(source);
  const { mode } = statSync(source);
  // Whoever steps into a folder while it is open can stay there. We have to write into it.
  mkdirSync(target, { recursive: true, mode: mode | 0o700 });
  folders.push({ path: target, mode });
  return entries.map((kind) => ({ kind, source: addName(source, kind.name), target: addName(target, kind.name) }));
}

/** Leaves out everything else, such as the sockets of running servers. */
async function copyFileOrLink({ kind, source, target }: Item, { isShared, moveLink }: Options): Promise<void> {
  if (kind.isFile()) {
    const copy = async () => {
      await copyFile(source, target, constants.COPYFILE_FICLONE);
      // By the times, pushes and pulls tell which side has the newer file. To wait for each call would double the time.
      const { atime, mtimeMs } = statSync(source);
      // `mtime` is rounded, so it may be in the next second.
      utimesSync(target, atime, new Date(mtimeMs));
    };
    await (isShared?.(String(source)) ? share(source, target).catch(copy) : copy());
  } else if (kind.isSymbolicLink()) {
    await rm(target, { force: true });
    const bytes = await readlink(source, "buffer");
    const text = String(bytes);
    const place = moveLink?.(text, String(source)) ?? text;
    // It may lead to a name that is no UTF-8.
    await symlink(place === text ? bytes : place, target);
  }
}

/** Fails on some external and network drives, which know no hard links. */
async function share(source: Path, target: Path): Promise<void> {
  await pauseOften();
  linkSync(source, target);
}
