import { useEffect } from "react";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import { useSiteGroupsQuery, useSiteStatusesQuery } from "../graphql/operations.ts";
import { useOrvelSitesSubs } from "./useOrvelSitesSubs.ts";

/**
 * Keeps sites and groups in the cache up to date for all screens and add-ons. This is a component of its own, because
 * it re-renders on every change.
 */
export function SitesInCache() {
  const { refetch } = useSiteGroupsQuery();
  const { subscribeToMore } = useSiteStatusesQuery();
  useOrvelSitesSubs(subscribeToMore);
  useEffect(
    () =>
      onIPCEvent("refetchGroups", () => {
        refetch().catch(reportError);
      }),
    [refetch],
  );
  return null;
}
