import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { archiveFolder } from "../../sites/siteArchive/writeSiteArchive.ts";
import { siteRecordName } from "./backupContent.ts";

/** Makes an archive of a restored backup, of the kind that sites are exported to. */
export async function zipSnapshot(
  services: Pick<SitesFloor, "userData">,
  folder: string,
  outputPath: string,
): Promise<void> {
  const site = JSON.parse(await readFile(join(folder, siteRecordName), "utf8")) as SiteJSON;
  await archiveFolder(services, { site, folder, filter: "", needsAddons: false, outputPath });
}
