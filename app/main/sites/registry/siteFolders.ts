import { realpathSync } from "node:fs";
import { basename, dirname, isAbsolute, join, relative, sep } from "node:path";
import type { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";

/**
 * Names what a folder holds besides one site: the user's home folder, a whole drive, data of the application or another
 * site. Such a folder can't be a site's own, and must never go to the trash with it.
 */
export function findForeignContent(folder: string, otherSites: Site[]): string | undefined {
  const path = toRealPath(folder);
  if (holds(path, toRealPath(processContext.homePath!))) return "your home folder";
  if (path === dirname(path)) return "a whole drive";
  const dataPath = toRealPath(processContext.shellPaths!.userDataPath);
  if (holds(path, dataPath) || holds(dataPath, path)) return "data of Orvel itself";
  const other = otherSites.find(({ longPath }) => longPath && holds(path, toRealPath(longPath)));
  return other && `the site "${other.name}"`;
}

/** The site in whose folder this one lies. */
export function findOuterSite(folder: string, otherSites: Site[]): Site | undefined {
  const path = toRealPath(folder);
  return otherSites.find(({ longPath }) => longPath && holds(toRealPath(longPath), path));
}

/** Also true for the folder itself. */
export function holds(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return !isAbsolute(way) && way !== ".." && !way.startsWith(`..${sep}`);
}

/** Of what does not exist yet, the part that does. */
export function toRealPath(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    const parent = dirname(path);
    return parent === path ? path : join(toRealPath(parent), basename(path));
  }
}
