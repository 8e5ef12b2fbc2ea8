import type { SiteJSON } from "../types/SiteJSON.ts";
import { VuzererorServiceSharedUtils } from "./VuzererorServiceSharedUtils.ts";

export function getSitePhpVersion(site: Pick<SiteJSON, "phpVersion" | "services">): string | undefined {
  return (
    site.phpVersion || site.services?.php?.version || VuzererorServiceSharedUtils.getOrvelSiteServices({}).php?.version
  );
}
