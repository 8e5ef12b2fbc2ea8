import type { MultiSite } from "../constants/siteRecords.ts";
import type { ServiceSettings } from "./SiteJSON.ts";

/** What the user has chosen for a new site. */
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
  /** The account of the WordPress administrator. */
  wpCredentials: { adminUsername: string; adminPassword: string; adminEmail: string };
  /** Whether the main window shows the site as soon as there is something to see. */
  goToSite?: boolean;
  /** Only `false` leaves WordPress out. */
  installWP?: boolean;
  /** WordPress's name for the language. The default is `en_US`. */
  siteLanguage?: string;
  /** The screens that sent the request. */
  operationMeta?: { source: string };
}
