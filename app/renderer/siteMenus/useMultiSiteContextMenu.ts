import { sitesActionLabel } from "../../shared/helpers/shortTexts.ts";
import { useSiteGroupsQuery } from "../graphql/operations.ts";
import { createGroupItems } from "./groupItems.ts";
import { createSitesItem } from "./createSitesItem.ts";
import type { SiteMenuItem } from "./SiteMenuItem.ts";

interface MultiSiteMenuOptions {
  selectedSites: readonly string[];
  deleteMultipleSitesConfirm: () => void;
}

/** Everything that the user can do with several sites at once. */
export function useMultiSiteContextMenu(options: MultiSiteMenuOptions): SiteMenuItem[] {
  // Renders the component again when the groups change.
  useSiteGroupsQuery();
  return createMultiSiteMenu(options);
}

/** The same menu as it is at this moment. Long lists create it when it opens, and need no query for each row. */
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
