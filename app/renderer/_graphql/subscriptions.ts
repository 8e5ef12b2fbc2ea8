import { gql } from "@apollo/client";
import { type ListedSite, type Site, typed } from "./answers.ts";

export const ORVEL_SUBSCRIPTIONS = {
  siteLastStartedChanged: typed<{ siteUpdated: Site<"siteLastStartedTimestamp"> | null }, { siteId: string }>(gql`
    subscription siteLastStartedChanged($siteId: ID!) {
      siteUpdated(id: $siteId) {
        siteLastStartedTimestamp
      }
    }
  `),

  /** Sends all sites after every change of the registry. */
  sitesUpdated: typed<{ sitesUpdated: ListedSite[] | null }>(gql`
    subscription sitesUpdated {
      sitesUpdated {
        id
        name
        domain
        status
        siteLastStartedTimestamp
        path
      }
    }
  `),

  siteStatusChanged: typed<{ siteStatusChanged: Site<"id" | "name" | "status"> | null }>(gql`
    subscription siteStatusChanged {
      siteStatusChanged {
        id
        name
        status
      }
    }
  `),
};
