import type { AppStore } from "./AppStore.ts";

/** What every screen of the main window gets besides the properties of its route, those of add-ons too. */
export interface RouteChildrenProps extends Pick<
  AppStore,
  "sites" | "siteStatuses" | "selectedSites" | "selectSite" | "selectSites" | "unselectSite"
> {
  deleteMultipleSitesConfirm: () => void;
}
