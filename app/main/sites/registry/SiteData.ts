import type { HostId } from "../../../shared/constants/siteRecords.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { SiteJSON, SiteServices } from "../../../shared/types/SiteJSON.ts";
import { getServiceContainer } from "../../platform/serviceContainer/getServiceContainer.ts";
import type { SiteDataService } from "./SiteDataService.ts";
import type { SitesFloor } from "../SitesFloor.ts";

/**
 * The site registry as add-ons and windows know it.
 *
 * @deprecated Take `siteData` from the service container.
 */
export class SiteData {
  static getSites(): Record<string, Site> {
    return getSiteData().getSites();
  }

  static getSite(siteID: string): Site | null {
    return getSiteData().getSite(siteID);
  }

  static getSiteByProperty(property: string, value: unknown): Site | null {
    return getSiteData().getSiteByProperty(property, value);
  }

  static addSite(siteID: string, site: Site | SiteJSON): void {
    getSiteData().addSite(siteID, site);
  }

  /** Unlike the service's, this one adds a site that is not there, if the record is complete: add-ons rely on that. */
  static updateSite(siteID: string, site: Partial<SiteJSON>): void {
    const siteData = getSiteData();
    const isNew = siteID && isComplete(site) && !siteData.getSite(siteID);
    if (isNew) siteData.addSite(siteID, site);
    else siteData.updateSite(siteID, site);
  }

  static deleteSite(siteID: string): void {
    getSiteData().deleteSite(siteID);
  }

  static reformatSites(): void {
    getSiteData().reformatSites();
  }

  static removeHostConnections(host: HostId): void {
    getSiteData().removeHostConnections(host);
  }

  static upgradeServices(site: Partial<SiteJSON>): SiteServices {
    return getSiteData().upgradeServices(site);
  }
}

/** Asked for at each call, since this module may be loaded before there is a container. */
function getSiteData(): SiteDataService {
  return getServiceContainer<SitesFloor>().get("siteData");
}

function isComplete(site: Partial<SiteJSON>): site is SiteJSON {
  return Boolean(site.name && site.path && site.domain);
}
