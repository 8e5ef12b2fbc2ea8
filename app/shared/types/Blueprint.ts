import type { SiteService } from "./SiteJSON.ts";

export interface BlueprintPlugin {
  name: string;
  title: string;
  version: string;
  /** "active", "inactive" … */
  status: string;
  file: string;
}

export type BlueprintTheme = Omit<BlueprintPlugin, "file">;

/** A saved copy of a site. Archives that were put into the folder by hand have only a name and `lastModified`. */
export interface Blueprint {
  /** The name of the archive, without ".zip". */
  name: string;
  /** Date and time as texts for people. */
  created?: string;
  lastModified: string;
  /** Null if WordPress could not be asked. */
  plugins?: BlueprintPlugin[] | null;
  themes?: BlueprintTheme[] | null;
  phpVersion?: string;
  database?: SiteService;
  webServer?: SiteService;
  multisite?: boolean;
  headless?: boolean;
}
