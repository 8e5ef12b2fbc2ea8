import { accessSync, constants, existsSync, statSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { dirname, join, relative, resolve } from "node:path";
import type { Site } from "../../../shared/models/Site.ts";
import { copyDirectory } from "../../../node/files/copyDirectory.ts";
import { replaceInFileAsync } from "../../../node/files/replaceInFile.ts";
import { holds, toRealPath } from "../../sites/registry/siteFolders.ts";

/** What programs read for their settings, besides the templates of the site's servers. */
const settingsFiles = [
  "app/.envrc",
  "app/wp-config.php",
  "app/public/wp-config.php",
  "app/public/.htaccess",
  "app/public/.user.ini",
];

const uploadsPath = join("app", "public", "wp-content", "uploads");

/**
 * Copies the folder of a site, which may be in use. What leads from one place of it to another does so in the copy. The
 * uploads, by far the most of it, come later with `copyUploads`: no server needs them to start.
 */
export async function copySiteFolder(source: Site, copy: Site): Promise<void> {
  const [from, to] = [source.longPath, copy.longPath];
  const origins = listNames(source);
  // The servers of the copy write logs of their own.
  const emptyFolders = [join(from, "logs"), ...(hasOwnUploads(source) ? [join(from, uploadsPath)] : [])];
  await copyDirectory(from, to, {
    isWanted: (path) => !emptyFolders.some((folder) => path !== folder && holds(folder, path)),
    moveLink: (target, link) => moveLink(source, copy, target, link),
  });
  const places = [
    ...origins.map((origin) => [origin, to] as const),
    [source.paths.runData, copy.paths.runData] as const,
  ];
  for (const file of await listSettings(to)) await replacePlaces(file, places);
}

/** Stops at the next file when the signal is aborted. */
export async function copyUploads(source: Site, copy: Site, signal?: AbortSignal): Promise<void> {
  if (!hasOwnUploads(source)) return;
  await copyDirectory(join(source.longPath, uploadsPath), join(copy.longPath, uploadsPath), {
    isWanted: () => !signal?.aborted,
    moveLink: (target, link) => moveLink(source, copy, target, link),
  });
}

/** False when a link leads to them, which the copy gets too, or when nobody may add any: the copy's folder is as closed. */
function hasOwnUploads({ longPath }: Site): boolean {
  const uploads = join(longPath, uploadsPath);
  return isWritable(uploads) && toRealPath(uploads) === join(toRealPath(longPath), uploadsPath);
}

function isWritable(path: string): boolean {
  try {
    accessSync(path, constants.W_OK);
    return true;
  } catch {
    return false;
  }
}

/** Programs also know the site's folder by its real name. */
function listNames({ longPath }: Site): string[] {
  return [...new Set([longPath, toRealPath(longPath)])];
}

function moveLink(source: Site, copy: Site, target: string, link: string): string {
  const place = resolve(dirname(link), target);
  const origin = listNames(source).find((folder) => holds(folder, place));
  const newPlace = origin === undefined ? place : join(copy.longPath, relative(origin, place));
  const isRight = resolve(copy.longPath, relative(source.longPath, dirname(link)), target) === newPlace;
  return isRight ? target : newPlace;
}

async function listSettings(folder: string): Promise<string[]> {
  const templates = join(folder, "conf");
  const templateNames = existsSync(templates) ? await readdir(templates, { recursive: true }) : [];
  const files = [
    ...settingsFiles.map((name) => join(folder, name)),
    ...templateNames.map((name) => join(templates, name)),
  ];
  // A link may lead to what other sites use too.
  const isOwn = (file: string) => holds(toRealPath(folder), toRealPath(file));
  return files.filter((file) => statSync(file, { throwIfNoEntry: false })?.isFile() && isOwn(file));
}

async function replacePlaces(file: string, places: (readonly [from: string, to: string])[]): Promise<void> {
  // One character stands for a byte, so that all else stays as it is.
  const toBytes = (text: string) => Buffer.from(text).toString("latin1");
  const newPlaces = new Map(places.map(([from, to]) => [toBytes(from), toBytes(to)]));
  const names = [...newPlaces.keys()].map((name) => name.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&")).join("|");
  // The name of a folder may be the beginning or the end of another one's.
  const pattern = new RegExp(`(?<![\\w.\\x80-\\xff-])(?:${names})(?![\\w.\\x80-\\xff-])`, "g");
  const encodings = { encodingSrc: "latin1", encodingDest: "latin1" } as const;
  await replaceInFileAsync(file, [[pattern, (name) => newPlaces.get(name)!]], encodings);
}
