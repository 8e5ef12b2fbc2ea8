import { SiteServiceRole } from "../../../shared/constants/siteRecords.ts";
import { VuzererorServiceSharedUtils } from "../../../shared/helpers/VuzererorServiceSharedUtils.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { SitesFloor } from "../SitesFloor.ts";

const neededRoles: unknown[] = [SiteServiceRole.PHP, SiteServiceRole.DATABASE, SiteServiceRole.HTTP];

/** The reason why a site can't work, if the package of a server is not there without which none does. */
export function findMissingServer(
  { vuzererorServices }: Pick<SitesFloor, "vuzererorServices">,
  site: Site,
): Error | undefined {
  const missing = vuzererorServices.getMissingServices(site).find(({ role }) => neededRoles.includes(role));
  if (!missing) return undefined;
  const name = VuzererorServiceSharedUtils.capitalizeServiceName(missing.name!);
  return new Error(`${name} ${missing.version} is not available.`);
}
