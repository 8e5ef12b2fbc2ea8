import { join } from "node:path";
import type { Site } from "../../../../shared/models/Site.ts";
import { dumpPath, siteRecordName } from "../backupContent.ts";
import { getIgnoreFilePath } from "./getIgnoreFilePath.ts";
import { readIgnoredFiles } from "./readIgnoredFiles.ts";

/**
 * Patterns that bring back what no backup can do without, such as the database of somebody who leaves out `*.sql`. They
 * have to come after people's own.
 */
export function listNeededPatterns(site: Pick<Site, "longPath">, toPattern: (path: string) => string): string[] {
  const isIgnored = readIgnoredFiles(getIgnoreFilePath(site), site.longPath);
  const toSitePattern = (path: string) => toPattern(join(site.longPath, path)).replaceAll("$", "$$$$");
  // restic doesn't look into ignored folders, and whoever brings one back brings back all that is in it.
  const folders = ["app", join("app", "sql")].filter((folder) => isIgnored(join(site.longPath, folder)));
  return [
    ...folders.flatMap((folder) => [`!${toSitePattern(folder)}`, `${toSitePattern(folder)}/*`]),
    ...[dumpPath, siteRecordName].map((path) => `!${toSitePattern(path)}`),
  ];
}
