import { copyFileSync, existsSync } from "node:fs";
import { join } from "node:path";
import { IGNORE_FILE_NAME } from "../../../../shared/constants/backup.ts";
import type { Site } from "../../../../shared/models/Site.ts";
import { findResource } from "../../../../node/findResource.ts";

/** The file with the patterns of what a site's backups leave out. People edit it. */
export function getIgnoreFilePath({ longPath }: Pick<Site, "longPath">): string {
  const path = join(longPath, IGNORE_FILE_NAME);
  if (!existsSync(path)) copyFileSync(findResource("backup-default-ignore-file"), path);
  return path;
}
