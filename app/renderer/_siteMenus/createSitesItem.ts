import { sitesActionLabel } from "../../shared/helpers/shortTexts.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import type { SiteMenuItem } from "./SiteMenuItem.ts";

const channels = { Start: "startSites", Stop: "stopSites", Restart: "restartSites" } as const;

/** Creates an item such as "Start 3 sites". */
export function createSitesItem(action: keyof typeof channels, siteIds: readonly string[]): SiteMenuItem {
  return {
    label: sitesActionLabel(action, siteIds.length),
    enabled: siteIds.length > 0,
    click: () => {
      ipcAsync(channels[action], [...siteIds]).catch(reportError);
    },
  };
}
