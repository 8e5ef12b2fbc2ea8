import type { Site } from "../../../shared/models/Site.ts";
import type { Services } from "../../platform/serviceContainer/Services.ts";

export function findSite(siteData: Pick<Services["siteData"], "getSite">, id: string): Site {
  const site = siteData.getSite(id);
  if (!site) throw new Error(`There is no site with the id "${id}".`);
  return site;
}
