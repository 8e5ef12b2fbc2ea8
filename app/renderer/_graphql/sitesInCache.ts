import { autorun } from "mobx";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import { $sidebar } from "../_stores/firstStores.ts";
import { SidebarCollapsedDocument, SiteGroupsDocument, SiteListSitesDocument } from "./operations.ts";
import { orvelClient } from "./orvelClient.ts";
import { subscribeToSites } from "./useOrvelSitesSubs.ts";

// Importing this keeps all sites and groups in the cache, for screens and add-ons, and the sidebar up to date with them.

const { sites, sortSitesByLastStarted, siteGroups, sidebarCollapsed } = $sidebar;
orvelClient.writeQuery({ query: SiteListSitesDocument, data: { sites: [...sites], sortSitesByLastStarted } });
orvelClient.writeQuery({ query: SiteGroupsDocument, data: { siteGroups: [...siteGroups] } });
orvelClient.writeQuery({ query: SidebarCollapsedDocument, data: { sidebarCollapsed } });

// The cache begins with what the page came with, which may have changed since.
const fetchPolicy = "cache-and-network";
const groupsQuery = orvelClient.watchQuery({ query: SiteGroupsDocument, fetchPolicy });
const sitesQuery = orvelClient.watchQuery({ query: SiteListSitesDocument, fetchPolicy });

groupsQuery.subscribe(({ data, dataState, error }) => {
  $sidebar.update({ ...(dataState === "complete" && data), error });
});
sitesQuery.subscribe(({ data, dataState }) => {
  if (dataState === "complete") $sidebar.update(data);
});
orvelClient.watchQuery({ query: SidebarCollapsedDocument }).subscribe(({ data, dataState }) => {
  if (dataState === "complete") $sidebar.update(data);
});
subscribeToSites(sitesQuery.subscribeToMore.bind(sitesQuery));

const refetchGroups = () => {
  groupsQuery.refetch().catch(reportError);
};
onIPCEvent("refetchGroups", refetchGroups);
// The server puts a new site in a group when it is asked for the groups.
autorun(() => {
  const grouped = new Set($sidebar.siteGroups.flatMap(({ siteIds }) => siteIds));
  if ($sidebar.sites.some(({ id }) => !grouped.has(id))) refetchGroups();
});
