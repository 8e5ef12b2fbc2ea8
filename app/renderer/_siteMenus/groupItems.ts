import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import type { SiteGroup } from "../_graphql/answers.ts";
import { MoveSitesToGroupDocument, SiteGroupsDocument } from "../_graphql/operations.ts";
import { orvelClient } from "../_graphql/orvelClient.ts";
import { triggerCreateSiteGroup } from "./triggerCreateSiteGroup.ts";
import type { SiteMenuItem } from "./SiteMenuItem.ts";

/** Returns the groups in the order of the sidebar. Empty until they have loaded. */
export function readSiteGroups(): SiteGroup[] {
  const groups = orvelClient.readQuery({ query: SiteGroupsDocument })?.siteGroups ?? [];
  return groups.toSorted((one, other) => other.index - one.index);
}

/** Creates an item for each group that the sites can move to, and one for a new group. */
export function createGroupItems(siteIds: readonly string[]): SiteMenuItem[] {
  const items = readSiteGroups().map((group): SiteMenuItem => {
    const checked = siteIds.every((siteId) => group.siteIds.includes(siteId));
    return {
      type: "checkbox",
      label: group.name,
      checked,
      click: () => {
        const isAlreadyThere = checked && siteIds.length === 1;
        if (!isAlreadyThere) void moveSitesToGroup(siteIds, group);
      },
    };
  });
  return [...items, { type: "separator" }, { label: "Create new group", click: () => triggerCreateSiteGroup(siteIds) }];
}

async function moveSitesToGroup(siteIds: readonly string[], { id, name }: SiteGroup): Promise<void> {
  try {
    await orvelClient.mutate({ mutation: MoveSitesToGroupDocument, variables: { id, siteIds: [...siteIds] } });
    const properties = { method: "context_menu", numSites: siteIds.length, groupName: name };
    analyticsV2.trackEvent("v2_site_moved", properties);
  } catch (error) {
    reportError(error);
  }
}
