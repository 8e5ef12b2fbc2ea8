import type { MultiSiteInfo } from "../../main/sites/wordpress/wpConfigEdits.ts";
import type { NewSiteInfo } from "./AddSiteRequest.ts";
import type { SiteJSON } from "./SiteJSON.ts";

/** What is known about an archive, or a site on a hosting platform, before it is imported. */
export interface ImportData {
  type?: string;
  /** The original site. Only the application's own archives contain its complete record. */
  oldSite?: Partial<SiteJSON>;
  /** The members depend on `type`. */
  metadata?: Record<string, unknown>;
  /** The paths of the database dumps. */
  sql?: string[];
  /** The folder in the archive that holds WordPress. */
  fileDir?: string;
  wpVersion?: string;
  multiSiteInfo?: MultiSiteInfo;
}

/** What the user has chosen for a site that is imported from an archive. */
export interface ImportSiteSettings extends NewSiteInfo {
  /** The path of the archive. Empty for backups, which have none. */
  zip: string;
  importData: ImportData;
}
