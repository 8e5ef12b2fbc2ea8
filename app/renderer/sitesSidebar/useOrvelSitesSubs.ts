import type { SubscribeToMoreFunction } from "@apollo/client";
import { useEffect } from "react";
import type { ListedSite } from "../_graphql/answers.ts";
import { SitesUpdatedDocument, SiteStatusChangedDocument } from "../_graphql/operations.ts";

/** Updates the result of a query for all sites whenever a site changes. */
export function useOrvelSitesSubs<Answer extends { sites: Pick<ListedSite, "id" | "status">[] }>(
  subscribeToMore: SubscribeToMoreFunction<Answer, Record<string, never>>,
): void {
  useEffect(() => {
    const stops = [
      subscribeToMore({
        document: SitesUpdatedDocument,
        updateQuery: (previous, { subscriptionData: { data } }) =>
          data.sitesUpdated ? ({ ...previous, sites: data.sitesUpdated } as Answer) : (previous as Answer),
      }),
      // This needs no `updateQuery`, because the cache finds the changed site by its id.
      subscribeToMore({ document: SiteStatusChangedDocument }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [subscribeToMore]);
}
