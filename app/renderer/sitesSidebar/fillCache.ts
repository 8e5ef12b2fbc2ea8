/*
 * Copies the page's initial data into the Apollo cache, in the shape of three queries, so that
 * components asking for them find an answer there. It has to run before those components first
 * render. Without sidebar data it writes nothing.
 */
import { pageContext } from "../_helpers/pageContext.ts";
import type { ListedSite } from "../_graphql/answers.ts";
import { SidebarCollapsedDocument, SiteGroupsDocument, SiteListSitesDocument } from "../_graphql/operations.ts";
import { orvelClient } from "../_graphql/orvelClient.ts";

/** Lets the first drawing of the window show all sites, before the GraphQL server has answered. */
export function fillCache(): void {
  const { appState, sidebar, sites } = pageContext;
  if (!sidebar) return;
  const { siteGroups, sidebarCollapsed, siteLastStartedTimestamps, sortSitesByLastStarted } = sidebar;
  const listedSites = Object.values(sites).map(({ id, name, domain, path }): ListedSite => {
    // A site without a known status counts as halted, and one without a recorded start gets null.
    const status = appState.siteStatuses[id] ?? "halted";
    const siteLastStartedTimestamp = siteLastStartedTimestamps[id] ?? null;
    return { __typename: "Site", id, name, domain, path, status, siteLastStartedTimestamp };
  });
  // The cache identifies an object by `__typename` and `id`, so later answers can update these
  // same entries.
  const groups = siteGroups.map((group) => ({ ...group, __typename: "SiteGroup" as const }));
  orvelClient.writeQuery({ query: SiteListSitesDocument, data: { sites: listedSites, sortSitesByLastStarted } });
  orvelClient.writeQuery({ query: SiteGroupsDocument, data: { siteGroups: groups } });
  orvelClient.writeQuery({ query: SidebarCollapsedDocument, data: { sidebarCollapsed } });
}
