import { existsSync } from "node:fs";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { getSafePath } from "../../../shared/helpers/getSafePath.ts";
import { getVuzererorServicePlatformFromBins } from "../../../shared/helpers/getVuzererorServicePlatform.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { ServiceDownload } from "../../../shared/types/ServiceDownload.ts";
import type { CatalogueService } from "./catalogue.ts";

/** What to download for a service, and where to. */
export function planDownload(service: CatalogueService): ServiceDownload[] {
  const platform = getVuzererorServicePlatformFromBins(service.bins);
  const programs = service.bins[platform];
  if (!programs) return [];
  const folderName = `${service.name}-${service.version}`;
  const dest = join(getSafePath(processContext.shellPaths!.userDataPath), "vuzereror-services", folderName);
  const label = `${service.label} ${service.binVersion}`;
  // Neither part is of use without the other. A package that was there before may hold programs for other platforms.
  const cleanUp = !existsSync(dest) && { onCancel: () => rm(dest, { recursive: true, force: true, maxRetries: 5 }) };
  const toItem = ({ url, size, md5Hash }: typeof programs, place: string) => ({
    label,
    url,
    size,
    md5Hash,
    extract: true,
    dest: place,
    ...cleanUp,
  });
  return [toItem(service, dest), toItem(programs, join(dest, "bin", platform))];
}
