import type { SubscribeToMoreFunction } from "@apollo/client";
import { useEffect } from "react";
import type { Site } from "../graphql/answers.ts";
import { SitesUpdatedDocument, SiteStatusChangedDocument } from "../graphql/operations.ts";

interface ListAnswer {
  sites: Site<"id" | "status">[];
}

/** Updates the result of a query for all sites whenever a site changes. */
export function useOrvelSitesSubs(subscribeToMore: SubscribeToMoreFunction<ListAnswer, Record<string, never>>): void {
  useEffect(() => {
    const stops = [
      subscribeToMore({
        document: SitesUpdatedDocument,
        updateQuery: (previous, { subscriptionData: { data } }) =>
          data.sitesUpdated ? { sites: data.sitesUpdated } : (previous as ListAnswer),
      }),
      // This needs no `updateQuery`, because the cache finds the changed site by its id.
      subscribeToMore({ document: SiteStatusChangedDocument }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [subscribeToMore]);
}
