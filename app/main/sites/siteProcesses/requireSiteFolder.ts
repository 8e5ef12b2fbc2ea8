import { existsSync } from "node:fs";
import type { Site } from "../../../shared/models/Site.ts";

/**
 * Throws when a site's files are not there. They may lie on a drive that is not connected, and a new folder in their place
 * would keep the drive from its name.
 */
export function requireSiteFolder({ name, longPath }: Site): void {
  // Without a path, files would land wherever the application happens to run.
  if (!longPath) throw new Error(`The site "${name}" has no folder.`);
  if (!existsSync(longPath)) throw new Error(`The folder of the site "${name}" is missing: ${longPath}`);
}
