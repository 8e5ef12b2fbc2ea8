/*
 * Gathers the sidebar's mutations and menus in one module that is loaded on demand. Each mutation
 * goes through the Apollo client, and components see the result through the cache. How the cache
 * learns of a change differs: some mutations write a query's result themselves, some rely on the
 * ids of the returned groups, and creating a group fetches the list again. Where an optimistic
 * response is given, the cache changes before the server answers and is rolled back if the
 * mutation fails.
 */
import type { ListedSite, SiteGroup } from "../_graphql/answers.ts";
import {
  CreateSiteGroupDocument,
  MoveSitesToGroupDocument,
  RenameSiteGroupDocument,
  SetGroupOpenDocument,
  SetSidebarCollapsedDocument,
  SetSortSitesByLastStartedDocument,
  SidebarCollapsedDocument,
  SiteGroupsDocument,
  SortSitesByLastStartedDocument,
} from "../_graphql/operations.ts";
import { orvelClient } from "../_graphql/orvelClient.ts";
import "../_graphql/sitesInCache.ts";
import { createMultiSiteMenu } from "../_siteMenus/createMultiSiteMenu.ts";
import { createSingleSiteMenu } from "../_siteMenus/useSingleSiteContextMenu.ts";
import type { SiteMenuItem } from "../_siteMenus/SiteMenuItem.ts";
import { $sidebar } from "../_stores/firstStores.ts";
import type { SelectionProps } from "./SitesSidebar.tsx";

// What people can do in the sidebar. Components reach it through `withActions`.

export { moveGroupToIndex } from "../_actions/moveGroupToIndex.ts";
export { createSiteGroupMenu } from "../_siteMenus/createSiteGroupMenu.ts";

export async function setSidebarCollapsed(sidebarCollapsed: boolean): Promise<void> {
  await orvelClient.mutate({
    mutation: SetSidebarCollapsedDocument,
    variables: { sidebarCollapsed },
    optimisticResponse: { setSidebarCollapsed: sidebarCollapsed },
    // The answer is a bare boolean without an id, so the cache can't tell what it belongs to and
    // the query must be written by hand. Apollo runs this twice, first with the optimistic
    // response and then with the server's.
    update: (cache, { data }) => {
      const isCollapsed = Boolean(data?.setSidebarCollapsed);
      cache.writeQuery({ query: SidebarCollapsedDocument, data: { sidebarCollapsed: isCollapsed } });
    },
  });
}

export async function setSortSitesByLastStarted(sortSitesByLastStarted: boolean): Promise<void> {
  await orvelClient.mutate({
    mutation: SetSortSitesByLastStartedDocument,
    variables: { sortSitesByLastStarted },
    optimisticResponse: { setSortSitesByLastStarted: sortSitesByLastStarted },
    // As with the collapsed state, a bare boolean has to be written by hand. This query holds only
    // the sort setting, so the list of sites isn't touched.
    update: (cache, { data }) => {
      const isSorted = Boolean(data?.setSortSitesByLastStarted);
      cache.writeQuery({ query: SortSitesByLastStartedDocument, data: { sortSitesByLastStarted: isSorted } });
    },
  });
}

/**
 * Needs no `update`, because the optimistic response names the group by `__typename` and `id`, and
 * Apollo merges `open` into that entry.
 */
export async function setGroupOpen(id: string, open: boolean): Promise<void> {
  await orvelClient.mutate({
    mutation: SetGroupOpenDocument,
    variables: { id, open },
    optimisticResponse: { setGroupOpen: { __typename: "SiteGroup", id, open } },
  });
}

/**
 * There is no optimistic response, so the old name stays in the cache until the server has
 * answered.
 */
export async function renameSiteGroup(id: string, name: string): Promise<void> {
  await orvelClient.mutate({ mutation: RenameSiteGroupDocument, variables: { id, name } });
}

/** Resolves when the sidebar shows the new group. */
export async function createSiteGroup(name: string, siteIds: readonly string[]): Promise<void> {
  // A new group isn't part of the cached list yet, and its id comes from the server, so the list
  // is fetched again. Awaiting that fetch is what delays the promise until the list is complete.
  await orvelClient.mutate({
    mutation: CreateSiteGroupDocument,
    variables: { name, siteIds: [...siteIds] },
    refetchQueries: [SiteGroupsDocument],
    awaitRefetchQueries: true,
  });
}

/** The sidebar shows the move at once. */
export async function moveSitesToGroup(siteIds: readonly string[], id: string): Promise<void> {
  // The prediction must contain the groups that lose sites as well as the target. Otherwise a site
  // would appear in two groups until the answer arrives.
  await orvelClient.mutate({
    mutation: MoveSitesToGroupDocument,
    variables: { id, siteIds: [...siteIds] },
    optimisticResponse: { moveSitesToGroup: predictMove(siteIds, id) },
  });
}

/** Returns the changed groups as the server will. */
function predictMove(siteIds: readonly string[], targetId: string): Pick<SiteGroup, "__typename" | "id" | "siteIds">[] {
  const isMoved = (siteId: string) => siteIds.includes(siteId);
  // Takes the target and each group that holds a moved site; the others don't change and are left
  // out.
  return $sidebar.siteGroups
    .filter((group) => group.id === targetId || group.siteIds.some(isMoved))
    .map(({ id, siteIds: before }) => {
      const others = before.filter((siteId) => !isMoved(siteId));
      // Moved sites go to the end of the target, in the order given. With A = [1, 2] and B = [3],
      // moving 1 to B gives A = [2] and B = [3, 1]. A site already in the target moves to its end
      // and isn't doubled, since `others` no longer has it.
      return { __typename: "SiteGroup", id, siteIds: id === targetId ? [...others, ...siteIds] : others };
    });
}

/** Creates the menu of a site, or of all selected ones. */
export function createSiteMenu(
  site: ListedSite,
  { selectedSites, deleteMultipleSitesConfirm }: Pick<SelectionProps, "selectedSites" | "deleteMultipleSitesConfirm">,
): SiteMenuItem[] {
  // With two or more sites selected, the menu is built from the selection alone; otherwise it is
  // for `site`.
  return selectedSites.length > 1
    ? createMultiSiteMenu({ selectedSites, deleteMultipleSitesConfirm })
    : createSingleSiteMenu({ site, siteStatus: site.status });
}
