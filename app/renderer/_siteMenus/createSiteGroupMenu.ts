import { moveGroupToIndex } from "../_actions/moveGroupToIndex.ts";
import { sitesActionLabel } from "../../shared/helpers/shortTexts.ts";
import { confirmDeleteSites } from "../_modals/confirmDeleteSites.tsx";
import type { SiteGroup } from "../_graphql/answers.ts";
import { $sidebar } from "../_stores/firstStores.ts";
import { triggerCreateSiteGroup } from "./triggerCreateSiteGroup.ts";
import { createSitesItem } from "./createSitesItem.ts";
import { deleteSiteGroup } from "./deleteSiteGroup.ts";
import type { SiteMenuItem } from "./SiteMenuItem.ts";

interface SiteGroupMenuOptions {
  group: SiteGroup;
  /** Shows or hides the field for the group's name. */
  setRenaming: (isRenaming: boolean) => void;
}

/** Everything that the user can do with a group of sites, as it is when the menu opens. */
export function createSiteGroupMenu({ group, setRenaming }: SiteGroupMenuOptions): SiteMenuItem[] {
  const { id, index, siteIds } = group;
  const isDefault = id === "default";
  const moveTo = (newIndex: number) => () => void moveGroupToIndex(id, newIndex, "context_menu");
  return [
    createSitesItem("Start", siteIds),
    createSitesItem("Restart", siteIds),
    createSitesItem("Stop", siteIds),
    { type: "separator" },
    { label: "Rename group", enabled: !isDefault, click: () => setRenaming(true) },
    { type: "separator" },
    // The sidebar shows the highest index at the top.
    { label: "Move group up", enabled: index + 1 !== $sidebar.siteGroups.length, click: moveTo(index + 1) },
    { label: "Move group down", enabled: index !== 0, click: moveTo(index - 1) },
    { type: "separator" },
    {
      label: sitesActionLabel("Delete", siteIds.length),
      enabled: siteIds.length > 0,
      click: () => {
        confirmDeleteSites(siteIds).catch(reportError);
      },
    },
    { type: "separator" },
    { label: "Delete group", enabled: !isDefault, click: () => void deleteSiteGroup(id) },
    { type: "separator" },
    { label: "Create new group", click: () => triggerCreateSiteGroup() },
  ];
}
