import type { SiteStatus } from "../constants/siteStatuses.ts";
import type { AddonRecord } from "./AddonRecord.ts";

/** The state that the main process and the main window share while the application runs. */
export interface AppState {
  /** By site id, as the main window last showed them. */
  siteStatuses: Record<string, SiteStatus>;
  /** Site ids in the order of their selection. */
  selectedSites: string[];
  /** All add-ons that were found, enabled or not. */
  addons: AddonRecord[];
  enabledAddons: Record<string, true>;
  loadedAddons: AddonRecord[];
  addonStatuses: Record<string, string>;
  /** Add-ons that were updated since this start. */
  updatedAddons: unknown[];
  /** User and teams of Tarnwell. */
  tarnwellUser?: unknown;
  tarnwellTeams?: unknown;
}
