import { analyticsV2 } from "../../_helpers/analyticsV2.ts";
import type { SiteGroup } from "../../_graphql/answers.ts";
import { MoveSitesToGroupDocument, SiteGroupsDocument } from "../../_graphql/operations.ts";
import { orvelClient } from "../../_graphql/orvelClient.ts";
import { setDroppedSites } from "./dragState.ts";

/** Moves the sites to the group, unless all of them are there already. */
export function dropSites(siteIds: readonly string[], group: SiteGroup): void {
  const newSites = siteIds.filter((siteId) => !group.siteIds.includes(siteId));
  if (newSites.length === 0) return;
  setDroppedSites(newSites);
  const properties = { method: "drag_and_drop", numSites: newSites.length, groupName: group.name };
  analyticsV2.trackEvent("v2_site_moved", properties);

  // The rows must first change from dragged to dropped. Otherwise, they would flash in their old group.
  setTimeout(() => {
    orvelClient
      .mutate({
        mutation: MoveSitesToGroupDocument,
        variables: { id: group.id, siteIds: [...siteIds] },
        optimisticResponse: { moveSitesToGroup: predictMove(siteIds, group.id) },
      })
      .catch(reportError);
    setDroppedSites([]);
  }, 0);
}

/** Returns the changed groups as the server will, so that the list can show the move at once. */
function predictMove(siteIds: readonly string[], targetId: string): Pick<SiteGroup, "__typename" | "id" | "siteIds">[] {
  const groups = orvelClient.readQuery({ query: SiteGroupsDocument })?.siteGroups ?? [];
  const isMoved = (siteId: string) => siteIds.includes(siteId);
  return groups
    .filter((group) => group.id === targetId || group.siteIds.some(isMoved))
    .map(({ id, siteIds: before }) => {
      const others = before.filter((siteId) => !isMoved(siteId));
      return { __typename: "SiteGroup", id, siteIds: id === targetId ? [...others, ...siteIds] : others };
    });
}
