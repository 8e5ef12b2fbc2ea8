import { siteStatuses, type SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { gql } from "../../platform/graphql/gql.ts";
import type { Resolvers } from "../../platform/graphql/GraphQLService.ts";
import type { PubSub } from "../../platform/graphql/PubSub.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { findSite } from "../registry/findSite.ts";
import type { SiteProcessManagerService } from "./SiteProcessManagerService.ts";

/** Carries a site whose status was set. */
export const siteStatusTopic = "site_status_updated";

export const siteProcessesTypeDefs = gql`
  enum SiteStatus {
    ${siteStatuses.join("\n")}
  }

  extend type Mutation {
    "Start services for the specified site."
    startSite(id: ID!): Site
    "Start services for the specified sites."
    startSites(ids: [ID]!): [Site]
    "Stop services for the specified site. Note, this will also handle dumping the site database."
    stopSite(id: ID!): Site
    "Stop and then start services for the specified site."
    restartSite(id: ID!): Site
    "Stop and then start services for the specified sites."
    restartSites(ids: [ID]!): [Site]
    "Stops all running sites."
    stopAllSites: Boolean
  }

  extend type Subscription {
    siteStatusChanged: Site
  }

  extend type Site {
    status: SiteStatus!
  }
`;

interface OneSite {
  id: string;
}
interface SeveralSites {
  ids: string[];
}

export function createSiteProcessesResolvers(
  processManager: SiteProcessManagerService,
  siteData: SitesFloor["siteData"],
  pubsub: PubSub,
): Resolvers {
  /** Answers with the site as it was before. */
  const onSite =
    (operation: (site: Site) => Promise<void>, find = (id: string) => findSite(siteData, id)) =>
    async (_parent: unknown, { id }: OneSite) => {
      const site = find(id);
      await operation(site);
      return site;
    };
  const onSites =
    (operation: (ids: string[]) => Promise<void>) =>
    async (_parent: unknown, { ids }: SeveralSites) => {
      await operation(ids);
      return ids.map((id) => siteData.getSite(id));
    };
  return {
    Mutation: {
      startSite: onSite((site) => processManager.start(site)),
      startSites: onSites((ids) => processManager.startSites(ids)),
      stopSite: onSite(
        (site) => processManager.stop(site),
        (id) => processManager.findSiteToStop(id),
      ),
      restartSite: onSite((site) => processManager.restart(site)),
      restartSites: onSites((ids) => processManager.restartSites(ids)),
      stopAllSites: async () => {
        await processManager.stopAllSites();
        return true;
      },
    },
    Subscription: {
      siteStatusChanged: {
        subscribe: () => pubsub.subscribe(siteStatusTopic),
        resolve: (site: Site & { status: SiteStatus }) => site,
      },
    },
    Site: {
      status: (site: Site) => processManager.getSiteStatus(site),
    },
  };
}
