import { useEffect } from "react";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import { useSiteGroupsQuery, useSiteStatusesQuery } from "../graphql/operations.ts";
import { useOrvelSitesSubs } from "./useOrvelSitesSubs.ts";

/**
 * Holds what all screens and add-ons read of sites and groups, whichever screen is shown. A component of its own, since
 * it is drawn anew with each change.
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
