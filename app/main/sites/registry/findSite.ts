import type { Site } from "../../../shared/models/Site.ts";
import type { SitesFloor } from "../SitesFloor.ts";

export function findSite(siteData: Pick<SitesFloor["siteData"], "getSite">, id: string): Site {
  const site = siteData.getSite(id);
  if (!site) throw new Error(`There is no site with the id "${id}".`);
  return site;
}
