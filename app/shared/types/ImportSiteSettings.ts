import type { MultiSiteInfo } from "../../main/sites/wordpress/wpConfigEdits.ts";
import type { NewSiteInfo } from "./AddSiteRequest.ts";
import type { SiteJSON } from "./SiteJSON.ts";

/** What is known of an archive, or of a site on a hosting platform, before it is imported. */
export interface ImportData {
  type?: string;
  /** The site from which it comes. Only the application's own archives tell all of it. */
  oldSite?: Partial<SiteJSON>;
  /** Each type has its own. */
  metadata?: Record<string, unknown>;
  /** Dumps of the database, by their paths. */
  sql?: string[];
  /** The folder in the archive that holds WordPress. */
  fileDir?: string;
  wpVersion?: string;
  multiSiteInfo?: MultiSiteInfo;
}

/** What the user has chosen for a site that comes out of an archive. */
export interface ImportSiteSettings extends NewSiteInfo {
  /** The path of the archive. Empty for backups, which have none. */
  zip: string;
  importData: ImportData;
}
