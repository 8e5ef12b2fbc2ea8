import { analyticsV2 } from "../../_helpers/analyticsV2.ts";
import type { SiteGroup } from "../../_graphql/answers.ts";
import { act } from "../withActions.ts";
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
    act(({ moveSitesToGroup }) => {
      const move = moveSitesToGroup(siteIds, group.id);
      setDroppedSites([]);
      return move;
    });
  }, 0);
}
