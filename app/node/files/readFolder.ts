import type { Dirent } from "node:fs";
import { readdir } from "node:fs/promises";
import { join, sep } from "node:path";

/** Bytes where a name is no UTF-8: old sites have such uploads, and no text leads to them. */
export type Path = string | Buffer;

/** Lists what is in the folder. `addName` makes paths of the names. */
export async function readFolder(path: Path): Promise<Dirent<Path>[]> {
  const entries = await readdir(path, { withFileTypes: true });
  // This character takes the place of what is no UTF-8.
  const hasOthers = entries.some(({ name }) => name.includes("\uFFFD"));
  return hasOthers ? await readdir(path, { encoding: "buffer", withFileTypes: true }) : entries;
}

export function addName(folder: Path, name: Path): Path {
  if (typeof folder === "string" && typeof name === "string") return join(folder, name);
  return Buffer.concat([folder, sep, name].map((part) => (typeof part === "string" ? Buffer.from(part) : part)));
}
