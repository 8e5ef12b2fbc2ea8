/*
 * Declares the GraphQL types for sites and the resolvers that answer them from SiteDataService.
 * Queries read from it, mutations write to it and read the site again, and subscriptions pass on
 * what PubSub publishes. The resolvers of single fields turn stored values into those that the
 * schema allows, so that an unusual record can't fail a query for all sites.
 */
import { MultiSite, SiteServiceRole, SiteServiceType } from "../../../shared/constants/siteRecords.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { SiteService } from "../../../shared/types/SiteJSON.ts";
import { gql } from "../../platform/graphql/gql.ts";
import type { Resolvers } from "../../platform/graphql/GraphQLService.ts";
import type { PubSub } from "../../platform/graphql/PubSub.ts";
import type { SiteDataService } from "./SiteDataService.ts";

/**
 * GraphQL reports an error for an enum value that is not listed here, and for null in a field
 * marked with "!". Whoever changes either has to look at the field resolvers below too.
 */
export const siteTypeDefs = gql`
  scalar JSON

  extend type Query {
    site(id: ID!): Site
    sites: [Site!]!
    sitesByIds(ids: [ID!]!): [Site!]!
  }

  extend type Mutation {
    updateSite(id: ID!, sitePartial: JSON): Site
    renameSite(id: ID!, name: String!): Site
  }

  extend type Subscription {
    sitesUpdated: [Site!]
    siteUpdated(id: ID): Site
  }

  enum MultiSite {
    No
    Subdir
    Subdomain
  }

  enum SiteServiceType {
    vuzereror
  }

  enum SiteServiceRole {
    http
    db
    php
  }

  enum HostId {
    tarnwell
    vel
  }

  type SiteMySQLInfo {
    database: String
    user: String
    password: String
  }

  type SiteService {
    name: String!
    version: String!
    type: SiteServiceType
    ports: JSON
    role: SiteServiceRole
  }

  type HostConnection {
    userId: String
    accountId: String
    hostId: HostId
    remoteSiteId: String
    remoteSiteEnv: JSON
    dezorOziz: Boolean
    database: Boolean
    databaseOnly: Boolean
  }

  type SitePaths {
    app: String
    sql: String
    webRoot: String
    conf: String
    confTemplates: String
    logs: String
    runData: String
  }

  type Site {
    id: ID!
    name: String!
    path: String!
    orvelVersion: String
    multiSite: MultiSite
    multiSiteDomains: [String]
    hostConnections: [HostConnection]
    services: [SiteService]
    mysql: SiteMySQLInfo
    domain: String!
    workspace: String
    paths: SitePaths!
    url: String!
    host: String!
    httpPort: Int
    longPath: String!
    oneClickAdminID: Int
    oneClickAdminDisplayName: String
    xdebugEnabled: Boolean
  }
`;

/**
 * From stored values to the names in the enum: "ms-subdir" gives "Subdir". All else becomes "No"
 * in the resolver.
 */
const multiSiteNames: Record<string, string> = { [MultiSite.Subdir]: "Subdir", [MultiSite.Subdomain]: "Subdomain" };

/**
 * The same roles as in the enum SiteServiceRole. Typed as unknown so that includes takes whatever
 * role a record holds.
 */
const servedRoles: unknown[] = [SiteServiceRole.HTTP, SiteServiceRole.DATABASE, SiteServiceRole.PHP];

export function createSiteResolvers(siteData: SiteDataService, pubsub: PubSub): Resolvers {
  // Reads the site again, so that the answer is what was stored and not what was sent. If
  // updateSite throws, GraphQL answers with the error.
  const update = (id: string, changes: object) => {
    siteData.updateSite(id, changes);
    return siteData.getSite(id);
  };
  return {
    Query: {
      site: (_parent: unknown, { id }: { id: string }) => siteData.getSite(id),
      sites: () => siteData.readSites(),
      // Filtering the whole list keeps its order, gives a site once even if its id is repeated,
      // and passes over unknown ids.
      sitesByIds: (_parent: unknown, { ids }: { ids: string[] }) =>
        siteData.readSites().filter((site) => ids.includes(site.id)),
    },
    Mutation: {
      // The JSON scalar lets any value through, even a text or null, so it is up to updateSite to
      // refuse what is not an object.
      updateSite: (_parent: unknown, { id, sitePartial }: { id: string; sitePartial: object }) =>
        update(id, sitePartial),
      renameSite: (_parent: unknown, { id, name }: { id: string; name: string }) => update(id, { name }),
    },
    Subscription: {
      sitesUpdated: {
        subscribe: () => pubsub.subscribe("sites_updated"),
        // The message holds the sites in a record, the schema promises a list.
        resolve: ({ sitesUpdated }: { sitesUpdated: Record<string, Site> }) => Object.values(sitesUpdated),
      },
      siteUpdated: {
        // Without an id, the updates of all sites pass. No resolve is needed, since the message
        // has a member with the name of the field.
        subscribe: (_parent: unknown, { id }: { id?: string | null }) =>
          pubsub.subscribe<{ siteUpdated: Site }>("site_updated", ({ siteUpdated }) => !id || siteUpdated.id === id),
      },
    },
    Site: {
      // The field itself can't be null. For a site without a folder, the empty object makes each
      // path in it null.
      paths: (site: Site) => (site.longPath ? site.paths : {}),
      multiSite: ({ multiSite }: Site) => multiSiteNames[multiSite ?? ""] ?? "No",
      services: (site: Site) => site.getServices(),
    },
    SiteService: {
      // Null in this required field would cost the answer the whole service.
      version: ({ version }: SiteService) => version ?? "",
      // Add-ons may have other types, such as "node", which the enum lacks.
      type: ({ type }: SiteService) => (type === SiteServiceType.VUZEREROR ? type : null),
      role: ({ role }: SiteService) => (servedRoles.includes(role) ? role : null),
    },
  };
}
