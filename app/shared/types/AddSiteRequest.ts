import type { MultiSite } from "../constants/siteRecords.ts";
import type { ServiceSettings } from "./SiteJSON.ts";

/** What its user has chosen for a new site. */
export interface NewSiteInfo extends ServiceSettings {
  siteName: string;
  /** May begin with "~" for the user's home folder. */
  sitePath: string;
  siteDomain: string;
  environment?: string;
  multiSite?: MultiSite;
  xdebugEnabled?: boolean;
  customOptions?: Record<string, unknown>;
  blueprint?: string;
}

export interface AddSiteRequest {
  newSiteInfo: NewSiteInfo;
  /** Of the administrator. */
  wpCredentials: { adminUsername: string; adminPassword: string; adminEmail: string };
  /** Whether the main window shows the site as soon as there is something to see. */
  goToSite: boolean;
  /** Only `false` leaves WordPress out. */
  installWP?: boolean;
  /** As WordPress names it, `en_US` when it is missing. */
  siteLanguage?: string;
  /** Tells which screens sent the request. */
  operationMeta?: { source: string };
}
