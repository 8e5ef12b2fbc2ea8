import { gql } from "../../../platform/graphql/gql.ts";
import type { Resolvers } from "../../../platform/graphql/GraphQLService.ts";
import type { SitesOrganizationService } from "../SitesOrganizationService.ts";

export const siteGroupsTypeDefs = gql`
  "Milliseconds since 1970."
  scalar EpochTimestamp

  type SiteGroup {
    id: ID!
    name: String!
    siteIds: [String!]!
    index: Int!
    open: Boolean
  }

  extend type Site {
    siteLastStartedTimestamp: EpochTimestamp
  }

  extend type Query {
    sortSitesByLastStarted: Boolean!
    sidebarCollapsed: Boolean!
    siteGroups: [SiteGroup!]!
    siteGroup(id: ID!): SiteGroup!
  }

  extend type Mutation {
    createSiteGroup(name: String!, siteIds: [String!], index: Int, open: Boolean): SiteGroup!
    deleteSiteGroup(id: ID!): SiteGroup!
    renameSiteGroup(id: ID!, name: String!): SiteGroup!
    moveSitesToGroup(siteIds: [String!]!, id: ID!): [SiteGroup!]!
    deleteSitesFromGroups(siteIds: [String!]!): [SiteGroup!]!
    setGroupOpen(id: ID!, open: Boolean): SiteGroup!
    moveGroupToIndex(id: ID!, index: Int!): [SiteGroup!]!
    setSortSitesByLastStarted(sortSitesByLastStarted: Boolean!): Boolean!
    setSidebarCollapsed(sidebarCollapsed: Boolean!): Boolean!
  }
`;

interface GroupArguments {
  id: string;
  name: string;
  siteIds: string[];
  index: number;
}

interface NewGroupArguments {
  name: string;
  siteIds?: string[] | null;
  index?: number | null;
  open?: boolean | null;
}

export function createSiteGroupsResolvers(organization: SitesOrganizationService): Resolvers {
  return {
    Site: {
      siteLastStartedTimestamp: ({ id }: { id: string }) => organization.getSiteLastStartedTimestamp(id),
    },
    Query: {
      sortSitesByLastStarted: () => organization.getSortSitesByLastStarted(),
      sidebarCollapsed: () => organization.getSidebarCollapsed(),
      siteGroups: () => organization.getSiteGroups(),
      siteGroup: (_parent, { id }: GroupArguments) => organization.getSiteGroupById(id),
    },
    Mutation: {
      createSiteGroup: (_parent, { name, siteIds, index, open }: NewGroupArguments) =>
        organization.createSiteGroup(name, siteIds ?? [], index ?? undefined, open ?? true),
      deleteSiteGroup: (_parent, { id }: GroupArguments) => organization.deleteSiteGroup(id),
      renameSiteGroup: (_parent, { id, name }: GroupArguments) => organization.renameSiteGroup(id, name),
      moveSitesToGroup: (_parent, { siteIds, id }: GroupArguments) => organization.moveSitesToGroup(siteIds, id),
      deleteSitesFromGroups: (_parent, { siteIds }: GroupArguments) => organization.deleteSitesFromGroups(siteIds),
      setGroupOpen: (_parent, { id, open }: { id: string; open?: boolean | null }) =>
        organization.setGroupOpen(id, open ?? false),
      moveGroupToIndex: (_parent, { id, index }: GroupArguments) => organization.moveGroupToIndex(id, index),
      setSortSitesByLastStarted: (_parent, { sortSitesByLastStarted }: { sortSitesByLastStarted: boolean }) =>
        organization.setSortSitesByLastStarted(sortSitesByLastStarted),
      setSidebarCollapsed: (_parent, { sidebarCollapsed }: { sidebarCollapsed: boolean }) =>
        organization.setSidebarCollapsed(sidebarCollapsed),
    },
  };
}
