/*
 * Finds a site's PHP version in its own field, then in its PHP service, then in the services
 * returned for an empty object.
 */
import type { SiteJSON } from "../types/SiteJSON.ts";
import { VuzererorServiceSharedUtils } from "./VuzererorServiceSharedUtils.ts";

/** For new code: today's doesn't need it. */
export function getSitePhpVersion(site: Pick<SiteJSON, "phpVersion" | "services">): string | undefined {
  // An empty version counts as missing too, because `||` passes over it.
  return (
    site.phpVersion || site.services?.php?.version || VuzererorServiceSharedUtils.getOrvelSiteServices({}).php?.version
  );
}
