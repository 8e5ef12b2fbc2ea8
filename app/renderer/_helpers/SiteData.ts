import { simpleSerialize } from "../../shared/helpers/simpleSerialize.ts";
import { connectSiteRegistry } from "../../shared/models/Site.ts";
import type { SiteJSON } from "../../shared/types/SiteJSON.ts";
import { onIPCEvent } from "./onIPCEvent.ts";
import { pageContext } from "./pageContext.ts";

type SiteRecords = Readonly<Record<string, Readonly<SiteJSON>>>;

let sites: SiteRecords = pageContext.sites;

/** This window's copy of the site registry. It follows the main process, so reading it never waits. */
export const SiteData = {
  /** By site id. All callers share the same records. */
  getSites(): SiteRecords {
    return sites;
  },

  /** Returns a copy, which the caller may change. */
  getSite(siteID: string): SiteJSON | null {
    if (!siteID) throw new Error("getSite: siteID is falsey.");
    return Object.hasOwn(sites, siteID) ? simpleSerialize(sites[siteID]!) : null;
  },
};

onIPCEvent("refreshSites", (refreshedSites) => {
  // Add-ons may send the event without sites.
  if (refreshedSites) sites = refreshedSites;
});
connectSiteRegistry((siteID) => SiteData.getSite(siteID));
