import { sitesActionLabel } from "../../shared/helpers/shortTexts.ts";
import { createGroupItems } from "./groupItems.ts";
import { createSitesItem } from "./createSitesItem.ts";
import type { SiteMenuItem } from "./SiteMenuItem.ts";

interface MultiSiteMenuOptions {
  selectedSites: readonly string[];
  deleteMultipleSitesConfirm: () => void;
}

/** Everything that the user can do with several sites at once, as it is when the menu opens. */
export function createMultiSiteMenu({
  selectedSites,
  deleteMultipleSitesConfirm,
}: MultiSiteMenuOptions): SiteMenuItem[] {
  return [
    createSitesItem("Start", selectedSites),
    createSitesItem("Stop", selectedSites),
    createSitesItem("Restart", selectedSites),
    { type: "separator" },
    { label: "Move to group", submenu: createGroupItems(selectedSites) },
    { type: "separator" },
    {
      label: sitesActionLabel("Delete", selectedSites.length),
      enabled: selectedSites.length > 0,
      click: deleteMultipleSitesConfirm,
    },
  ];
}
