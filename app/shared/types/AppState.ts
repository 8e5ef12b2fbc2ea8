import type { SiteStatus } from "../constants/siteStatuses.ts";
import type { AddonRecord } from "./AddonRecord.ts";

/** What the main process and the main window both know while the application runs. Nothing of it is stored. */
export interface AppState {
  /** By site id, as the main window last showed them. */
  siteStatuses: Record<string, SiteStatus>;
  /** Site ids, first selected first. */
  selectedSites: string[];
  /** The site registry as JSON, once the main window has sent it. */
  sites?: Record<string, unknown>;
  /** All that were found, enabled or not. */
  addons: AddonRecord[];
  enabledAddons: Record<string, true>;
  loadedAddons: AddonRecord[];
  addonStatuses: Record<string, string>;
  /** Updated since this start. */
  updatedAddons: unknown[];
  /** User and teams of the older hosting platform. */
  tarnwellUser?: unknown;
  tarnwellTeams?: unknown;
}
