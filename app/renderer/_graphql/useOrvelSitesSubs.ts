import type { SubscribeToMoreFunction } from "@apollo/client";
import { useEffect } from "react";
import type { ListedSite } from "./answers.ts";
import { SitesUpdatedDocument, SiteStatusChangedDocument } from "./operations.ts";

/** Updates the result of a query for all sites whenever a site changes. Returns a function that ends this. */
export function subscribeToSites<Answer extends { sites: Pick<ListedSite, "id" | "status">[] }>(
  subscribeToMore: SubscribeToMoreFunction<Answer, Record<string, never>>,
): () => void {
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
}

/** The same for as long as a component is shown. */
export function useOrvelSitesSubs<Answer extends { sites: Pick<ListedSite, "id" | "status">[] }>(
  subscribeToMore: SubscribeToMoreFunction<Answer, Record<string, never>>,
): void {
  useEffect(() => subscribeToSites(subscribeToMore), [subscribeToMore]);
}
