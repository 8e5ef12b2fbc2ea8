import { gql } from "@apollo/client";
import type { CatalogueService } from "../../main/sites/servicePackages/catalogue.ts";
import type { SiteServiceRole } from "../../shared/constants/siteRecords.ts";
import { type ListedSite, type Site, type SiteGroup, typed } from "./answers.ts";

export const ORVEL_QUERIES = {
  siteOneClickAdminSettings: typed<
    { site: Site<"id" | "oneClickAdminID" | "oneClickAdminDisplayName"> | null },
    { siteID: string }
  >(gql`
    query siteOneClickAdminSettings($siteID: ID!) {
      site(id: $siteID) {
        id
        oneClickAdminID
        oneClickAdminDisplayName
      }
    }
  `),

  isUpdateAvailable: typed<
    {
      isUpdateAvailable: { latestAvailableService: CatalogueService | null; currentVersion: string | null } | null;
    },
    { service: SiteServiceRole; binVersion: string }
  >(gql`
    query isUpdateAvailable($service: SiteServiceRole!, $binVersion: String!) {
      isUpdateAvailable(service: $service, binVersion: $binVersion) {
        latestAvailableService
        currentVersion
      }
    }
  `),

  siteListSites: typed<{ sites: ListedSite[]; sortSitesByLastStarted: boolean }>(gql`
    query siteListSites {
      sites {
        id
        name
        domain
        status
        siteLastStartedTimestamp
        path
      }
      sortSitesByLastStarted
    }
  `),

  siteStatuses: typed<{ sites: Site<"id" | "status">[] }>(gql`
    query siteStatuses {
      sites {
        id
        status
      }
    }
  `),

  sortSitesByLastStarted: typed<{ sortSitesByLastStarted: boolean }>(gql`
    query sortSitesByLastStarted {
      sortSitesByLastStarted
    }
  `),

  siteLastStarted: typed<{ site: Site<"id" | "siteLastStartedTimestamp"> | null }, { siteId: string }>(gql`
    query siteLastStarted($siteId: ID!) {
      site(id: $siteId) {
        id
        siteLastStartedTimestamp
      }
    }
  `),

  siteGroups: typed<{ siteGroups: SiteGroup[] }>(gql`
    query siteGroups {
      siteGroups {
        id
        name
        siteIds
        open
        index
      }
    }
  `),

  getFeaturesArray: typed<{ getFeaturesArray: Record<string, boolean> | null }>(gql`
    query getFeaturesArray {
      getFeaturesArray
    }
  `),

  isFeatureEnabled: typed<{ isFeatureEnabled: boolean | null }, { featureName: string }>(gql`
    query isFeatureEnabled($featureName: String!) {
      isFeatureEnabled(featureName: $featureName)
    }
  `),

  sidebarCollapsed: typed<{ sidebarCollapsed: boolean }>(gql`
    query sidebarCollapsed {
      sidebarCollapsed
    }
  `),
};
