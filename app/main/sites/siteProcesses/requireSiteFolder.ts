import { existsSync } from "node:fs";
import type { Site } from "../../../shared/models/Site.ts";

/**
 * Throws when a site's files are not there. They may lie on a drive that is not connected, and a new folder in their place
 * would keep the drive from its name.
 */
export function requireSiteFolder(site: Site): void {
  requireFolder(site);
  const { confTemplates, webRoot } = site.paths;
  // On some systems the folder of a drive stays when the drive goes. An earlier start may have left logs there.
  if (existsSync(confTemplates) || existsSync(webRoot)) return;
  throw new Error(
    `The folder of the site "${site.name}" is empty: ${site.longPath}. If it is on another drive, connect that drive.`,
  );
}

/** For when a change that was cut short may have left the site's files in another place of the folder. */
export function requireFolder({ name, longPath }: Site): void {
  // Without a path, files would land wherever the application happens to run.
  if (!longPath) throw new Error(`The site "${name}" has no folder.`);
  if (!existsSync(longPath)) throw new Error(`The folder of the site "${name}" is missing: ${longPath}`);
}
