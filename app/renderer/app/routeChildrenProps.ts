import type { AppStore } from "./AppStore.ts";

/** Props that every screen of the main window gets besides those of its route. This includes screens of add-ons. */
export interface RouteChildrenProps extends Pick<
  AppStore,
  "sites" | "siteStatuses" | "selectedSites" | "selectSite" | "selectSites" | "unselectSite"
> {
  deleteMultipleSitesConfirm: () => void;
}
