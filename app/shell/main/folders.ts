import { mkdir, readdir, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, join, parse, resolve } from "node:path";
import { hasCode } from "../../shared/helpers/hasCode.ts";
import type { FolderListing } from "../protocol.ts";
import { getUserFolder } from "./userFolders.ts";

export async function listFolder(asked: string, withHidden = false): Promise<FolderListing> {
  const path = resolve(homedir(), asked.replace(/^~(?=$|[/\\])/, homedir()));
  const names = await readdir(path).catch((error: unknown) => {
    throw explain(error, basename(path) || path);
  });
  const shown = names.filter((name) => withHidden || !name.startsWith("."));
  const entries = await Promise.all(shown.map((name) => describe(name, join(path, name))));
  const { compare } = new Intl.Collator(undefined, { numeric: true, sensitivity: "base" });
  const parent = dirname(path);
  return {
    path,
    parent: parent === path ? null : parent,
    places: await listPlaces(path),
    entries: entries
      .filter((entry) => entry !== null)
      .toSorted((a, b) => Number(b.isFolder) - Number(a.isFolder) || compare(a.name, b.name)),
  };
}

export async function createFolder(parent: string, name: string): Promise<string> {
  const path = join(resolve(homedir(), parent), name);
  if (basename(path) !== name || name === "..") throw new Error("A folder can’t have this name.");
  await mkdir(path).catch((error: unknown) => {
    throw explain(error, name);
  });
  return path;
}

/** Returns null for an entry that has vanished and for a broken link. */
async function describe(name: string, path: string): Promise<FolderListing["entries"][number] | null> {
  const found = await stat(path).catch(() => null);
  return found && { name, path, isFolder: found.isDirectory(), sizeBytes: found.size, modifiedMs: found.mtimeMs };
}

async function listPlaces(path: string): Promise<FolderListing["places"]> {
  const places = [
    { label: "Home", path: homedir() },
    { label: "Desktop", path: getUserFolder("desktop") },
    { label: "Downloads", path: getUserFolder("downloads") },
    ...(process.platform === "win32"
      ? "ABCDEFGHIJKLMNOPQRSTUVWXYZ".split("").map((letter) => ({ label: `${letter}:`, path: `${letter}:\\` }))
      : [{ label: "Computer", path: parse(path).root }]),
  ];
  const exist = await Promise.all(places.map(async (place) => (await stat(place.path).catch(() => null)) !== null));
  return places.filter((_, index) => exist[index]);
}

function explain(error: unknown, name: string): Error {
  if (hasCode(error, "ENOENT")) return new Error(`“${name}” doesn’t exist.`);
  if (hasCode(error, "ENOTDIR")) return new Error(`“${name}” is not a folder.`);
  if (hasCode(error, "EEXIST")) return new Error(`“${name}” exists already.`);
  if (hasCode(error, "EACCES", "EPERM")) return new Error(`You have no permission for “${name}”.`);
  return error instanceof Error ? error : new Error(String(error));
}
