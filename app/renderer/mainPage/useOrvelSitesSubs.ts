import type { SubscribeToMoreFunction } from "@apollo/client";
import { useEffect } from "react";
import type { Site } from "../graphql/answers.ts";
import { SitesUpdatedDocument, SiteStatusChangedDocument } from "../graphql/operations.ts";

interface ListAnswer {
  sites: Site<"id" | "status">[];
}

/** Keeps the answer of a query that lists the sites as the sites are now. */
export function useOrvelSitesSubs(subscribeToMore: SubscribeToMoreFunction<ListAnswer, Record<string, never>>): void {
  useEffect(() => {
    const stops = [
      subscribeToMore({
        document: SitesUpdatedDocument,
        updateQuery: (previous, { subscriptionData: { data } }) =>
          data.sitesUpdated ? { sites: data.sitesUpdated } : (previous as ListAnswer),
      }),
      // The changed site reaches the cache by its id.
      subscribeToMore({ document: SiteStatusChangedDocument }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [subscribeToMore]);
}
