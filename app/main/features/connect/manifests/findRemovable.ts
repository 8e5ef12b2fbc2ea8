import { listFolders } from "./listFolders.ts";
import { manifestExcludedFiles } from "./manifestExcludedFiles.ts";
import { manifestProtectedPatterns } from "./manifestProtectedPathsConfig.ts";

/** Picks what a push or pull may remove from what only the side that it changes has. */
export function findRemovable(paths: string[]): string[] {
  const kept = paths.filter((path) => manifestProtectedPatterns.hasMatch(path) || manifestExcludedFiles.covers(path));
  // A folder can't go while something in it stays.
  const staying = new Set(kept.flatMap(listFolders));
  return paths.filter((path) => !staying.has(path));
}
