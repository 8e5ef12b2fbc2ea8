import type { SiteGroup, SiteGroupsData } from "./SiteGroupsData.ts";

/** Always exists, and takes the sites that are in no other group. */
export const defaultGroupId = "default";

/** The arrangement before there were groups: starred sites stood above the others. */
export function createDefaultGroups(
  siteIds: string[],
  isStarred: (siteId: string) => boolean,
  sortSitesByLastStarted: boolean,
): SiteGroupsData {
  const starred: SiteGroup = { id: "starred", name: "Starred", siteIds: [], open: true, index: 1 };
  const others: SiteGroup = { id: defaultGroupId, name: "Sites", siteIds: [], open: true, index: 0 };
  const starredIds = siteIds.filter((siteId) => isStarred(siteId));
  const data: SiteGroupsData = {
    siteMap: {},
    groups: { ...(starredIds.length > 0 && { starred }), [defaultGroupId]: others },
    sortSitesByLastStarted,
    sidebarCollapsed: false,
  };
  moveSites(data, starredIds, starred.id);
  moveSites(
    data,
    siteIds.filter((siteId) => !isStarred(siteId)),
    others.id,
  );
  return data;
}

export function findGroup({ groups }: SiteGroupsData, groupId: string): SiteGroup | undefined {
  return Object.hasOwn(groups, groupId) ? groups[groupId] : undefined;
}

/**
 * Puts the sites at the end of the target group, or into none, and gives the groups that changed. Sites that nobody
 * knows are moved like any other.
 */
export function moveSites(data: SiteGroupsData, siteIds: string[], targetId?: string): SiteGroup[] {
  const target = targetId === undefined ? undefined : findGroup(data, targetId);
  const changed = new Set<SiteGroup>();
  for (const siteId of siteIds) {
    const former = Object.hasOwn(data.siteMap, siteId) && findGroup(data, data.siteMap[siteId]!);
    if (former) {
      former.siteIds = former.siteIds.filter((id) => id !== siteId);
      changed.add(former);
    }
    if (target) {
      target.siteIds.push(siteId);
      changed.add(target);
      data.siteMap[siteId] = target.id;
    } else {
      delete data.siteMap[siteId];
    }
  }
  return [...changed];
}

/** Puts the group at this position, or at the nearest that there is, and gives the groups whose index changed. */
export function moveGroup(groups: SiteGroup[], group: SiteGroup, index: number): SiteGroup[] {
  const order = groups.filter((other) => other !== group).toSorted((a, b) => a.index - b.index);
  order.splice(Math.max(index, 0), 0, group);
  const changed = order.filter((each, position) => each.index !== position);
  for (const [position, each] of order.entries()) each.index = position;
  return changed;
}
