import { copyFileSync, existsSync } from "node:fs";
import { join } from "node:path";
import type { Site } from "../../../../shared/models/Site.ts";
import { findResource } from "../../../../node/findResource.ts";

export const ignoreFileName = ".orvelbackupaddonignore.txt";

/** The file with the patterns of what a site's backups leave out. People edit it. */
export function getIgnoreFilePath({ longPath }: Pick<Site, "longPath">): string {
  const path = join(longPath, ignoreFileName);
  if (!existsSync(path)) copyFileSync(findResource("backup-default-ignore-file"), path);
  return path;
}
