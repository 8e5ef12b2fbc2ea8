import { existsSync } from "node:fs";
import { readFile, rename } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { archiveFolder } from "../../sites/siteArchive/writeSiteArchive.ts";
import { dumpPath, siteRecordName } from "./backupContent.ts";

/** Makes an archive of a restored backup, of the kind that sites are exported to. */
export async function zipSnapshot(
  services: Pick<SitesFloor, "userData">,
  folder: string,
  outputPath: string,
): Promise<void> {
  const site = JSON.parse(await readFile(join(folder, siteRecordName), "utf8")) as SiteJSON;
  await nameDumpLikeExport(folder, site);
  await archiveFolder(services, { site, folder, filter: "", needsAddons: false, outputPath });
}

/** An import takes the dump with this name. Without this, it would be an older one, from when the site last stopped. */
async function nameDumpLikeExport(folder: string, { mysql }: SiteJSON): Promise<void> {
  const dump = join(folder, dumpPath);
  const name = `${mysql?.database ?? "local"}.sql`;
  // Others may have written the backup.
  if (basename(name) !== name) throw new Error(`"${name}" can't be the name of a dump.`);
  if (existsSync(dump)) await rename(dump, join(dirname(dump), name));
}
