import type { NewSiteInfo } from "./AddSiteRequest.ts";
import type { ImportData } from "./ImportSiteSettings.ts";

/** What an archive says about its site, as settings for a new one. */
export interface ImportManifest extends Partial<NewSiteInfo> {
  importData: ImportData;
  zip: string;
}
