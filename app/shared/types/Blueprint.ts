import type { WpCliPlugin, WpCliTheme } from "../../main/sites/wordpress/WpCliService.ts";
import type { SiteService } from "./SiteJSON.ts";

/** A saved copy of a site. Archives that were put into the folder by hand have only `name` and `lastModified`. */
export interface Blueprint {
  /** The name of the archive, without ".zip". */
  name: string;
  /** Date and time as texts for people. */
  created?: string;
  lastModified: string;
  /** Null if WordPress could not be asked. */
  plugins?: WpCliPlugin[] | null;
  themes?: WpCliTheme[] | null;
  phpVersion?: string;
  database?: SiteService;
  webServer?: SiteService;
  multisite?: boolean;
  headless?: boolean;
}
