import { gql } from "@apollo/client";
import type { JobStatus } from "../../main/platform/jobs/Job.ts";
import type { SiteJSON } from "../../shared/types/SiteJSON.ts";
import { type Site, type SiteGroup, typed } from "./answers.ts";

export const ORVEL_MUTATIONS = {
  upgradeVuzererorService: typed<
    { upgradeVuzererorService: { id: string; status: JobStatus } | null },
    { service: string; oldBinVersion: string; newBinVersion: string }
  >(gql`
    mutation upgradeVuzererorService($service: String!, $oldBinVersion: String!, $newBinVersion: String!) {
      upgradeVuzererorService(service: $service, oldBinVersion: $oldBinVersion, newBinVersion: $newBinVersion) {
        id
        status
      }
    }
  `),

  updateOneClickAdminForSite: typed<
    { updateSite: Site<"id" | "oneClickAdminID" | "oneClickAdminDisplayName"> | null },
    { siteId: string; sitePartial?: Partial<SiteJSON> }
  >(gql`
    mutation updateOneClickAdminForSite($siteId: ID!, $sitePartial: JSON) {
      updateSite(id: $siteId, sitePartial: $sitePartial) {
        id
        oneClickAdminID
        oneClickAdminDisplayName
      }
    }
  `),

  /** Answers when the site is running. */
  startSite: typed<{ startSite: Site<"name"> | null }, { siteId: string }>(gql`
    mutation startSite($siteId: ID!) {
      startSite(id: $siteId) {
        name
      }
    }
  `),

  updateXdebugEnabledForSite: typed<
    { updateSite: Site<"id" | "xdebugEnabled"> | null },
    { id: string; sitePartial?: Partial<SiteJSON> }
  >(gql`
    mutation updateXdebugEnabledForSite($id: ID!, $sitePartial: JSON) {
      updateSite(id: $id, sitePartial: $sitePartial) {
        id
        xdebugEnabled
      }
    }
  `),

  restartSite: typed<{ restartSite: Site<"id"> | null }, { id: string }>(gql`
    mutation restartSite($id: ID!) {
      restartSite(id: $id) {
        id
      }
    }
  `),

  renameSite: typed<{ renameSite: Site<"id" | "name"> | null }, { id: string; name: string }>(gql`
    mutation renameSite($id: ID!, $name: String!) {
      renameSite(id: $id, name: $name) {
        id
        name
      }
    }
  `),

  stopSite: typed<{ stopSite: Site<"id"> | null }, { id: string }>(gql`
    mutation stopSite($id: ID!) {
      stopSite(id: $id) {
        id
      }
    }
  `),

  renameSiteGroup: typed<{ renameSiteGroup: SiteGroup<"id" | "name"> }, { id: string; name: string }>(gql`
    mutation renameSiteGroup($id: ID!, $name: String!) {
      renameSiteGroup(id: $id, name: $name) {
        id
        name
      }
    }
  `),

  /** Returns the group as it was before. */
  deleteSiteGroup: typed<{ deleteSiteGroup: SiteGroup }, { id: string }>(gql`
    mutation deleteSiteGroup($id: ID!) {
      deleteSiteGroup(id: $id) {
        id
        name
        siteIds
        index
        open
      }
    }
  `),

  createSiteGroup: typed<
    { createSiteGroup: SiteGroup },
    { name: string; siteIds?: string[]; index?: number; open?: boolean }
  >(gql`
    mutation createSiteGroup($name: String!, $siteIds: [String!], $index: Int, $open: Boolean) {
      createSiteGroup(name: $name, siteIds: $siteIds, index: $index, open: $open) {
        id
        name
        siteIds
        open
        index
      }
    }
  `),

  setGroupOpen: typed<{ setGroupOpen: SiteGroup<"id" | "open"> }, { id: string; open?: boolean }>(gql`
    mutation setGroupOpen($id: ID!, $open: Boolean) {
      setGroupOpen(id: $id, open: $open) {
        id
        open
      }
    }
  `),

  /** Returns the groups that have changed, like `moveGroupToIndex`. */
  moveSitesToGroup: typed<{ moveSitesToGroup: SiteGroup<"id" | "siteIds">[] }, { siteIds: string[]; id: string }>(gql`
    mutation moveSitesToGroup($siteIds: [String!]!, $id: ID!) {
      moveSitesToGroup(siteIds: $siteIds, id: $id) {
        id
        siteIds
      }
    }
  `),

  moveGroupToIndex: typed<{ moveGroupToIndex: SiteGroup<"id" | "index">[] }, { id: string; index: number }>(gql`
    mutation moveGroupToIndex($id: ID!, $index: Int!) {
      moveGroupToIndex(id: $id, index: $index) {
        id
        index
      }
    }
  `),

  setSortSitesByLastStarted: typed<{ setSortSitesByLastStarted: boolean }, { sortSitesByLastStarted: boolean }>(gql`
    mutation setSortSitesByLastStarted($sortSitesByLastStarted: Boolean!) {
      setSortSitesByLastStarted(sortSitesByLastStarted: $sortSitesByLastStarted)
    }
  `),

  setSidebarCollapsed: typed<{ setSidebarCollapsed: boolean }, { sidebarCollapsed: boolean }>(gql`
    mutation setSidebarCollapsed($sidebarCollapsed: Boolean!) {
      setSidebarCollapsed(sidebarCollapsed: $sidebarCollapsed)
    }
  `),
};
