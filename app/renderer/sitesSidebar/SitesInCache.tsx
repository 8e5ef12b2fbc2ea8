import { useEffect } from "react";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import { useSiteGroupsQuery, useSiteListSitesQuery } from "../_graphql/operations.ts";
import { useOrvelSitesSubs } from "./useOrvelSitesSubs.ts";

// The cache begins with what the page came with, which may have changed since.
const fetchPolicy = "cache-and-network";

/**
 * Keeps sites and groups in the cache up to date for all screens and add-ons. This is a component of its own, because
 * it re-renders on every change.
 */
export function SitesInCache() {
  const { data: groupsData, refetch: refetchGroups } = useSiteGroupsQuery({ fetchPolicy });
  const { data: sitesData, subscribeToMore } = useSiteListSitesQuery({ fetchPolicy });
  useOrvelSitesSubs(subscribeToMore);

  useEffect(
    () =>
      onIPCEvent("refetchGroups", () => {
        refetchGroups().catch(reportError);
      }),
    [refetchGroups],
  );

  // The server puts a new site in a group when it is asked for the groups.
  useEffect(() => {
    if (!groupsData || !sitesData) return;
    const grouped = new Set(groupsData.siteGroups.flatMap(({ siteIds }) => siteIds));
    if (sitesData.sites.some(({ id }) => !grouped.has(id))) refetchGroups().catch(reportError);
  }, [groupsData, sitesData, refetchGroups]);
  return null;
}
