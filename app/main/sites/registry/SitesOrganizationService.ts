import { createShortId } from "../../../node/createShortId.ts";
import { SHOW_CREATE_SITE_GROUP_CTA, SHOW_STARRED_SITE_GROUP_TOOLTIP } from "../../../shared/constants/migrations.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { createDefaultGroups, defaultGroupId, findGroup, moveGroup, moveSites } from "./organization/siteGroups.ts";
import type { SiteGroup, SiteGroupsData } from "./organization/SiteGroupsData.ts";
import { createSiteGroupsResolvers, siteGroupsTypeDefs } from "./organization/siteGroupsSchema.ts";

type Collaborators = Pick<SitesFloor, "analyticsV2" | "orvelLogger" | "sendIPCEvent" | "siteData" | "userData"> &
  Partial<Pick<SitesFloor, "graphql">>;

interface SortData {
  /** Milliseconds since 1970. */
  siteLastStartedTimestamp?: number;
}

/** What is known of a site besides its record. */
interface SiteOrganization {
  /** Of the time before there were groups. */
  isStarred?: boolean;
  sortData?: SortData;
}

/** By the ids of the sites. */
type SitesOrganization = Record<string, SiteOrganization>;

const groupsRecord = "site-groups";
const organizationRecord = "sites-organization";

/** How the sidebar arranges the sites. Every call reads the records anew and stores what it changes. */
export class SitesOrganizationService {
  readonly #services: Collaborators;
  /** As it was read in this turn of the event loop. */
  #currentOrganization: SitesOrganization | undefined;

  constructor(services: Collaborators) {
    this.#services = services;
  }

  listen(): void {
    const resolvers = createSiteGroupsResolvers(this);
    this.#services.graphql?.registerGraphQLService("SitesOrganizationService", siteGroupsTypeDefs, resolvers);
  }

  /** Sites that are in no group yet join the default group. */
  getSiteGroups(): SiteGroup[] {
    return Object.values(this.#readWithAllSites().groups);
  }

  getSiteGroupById(id: string): SiteGroup {
    return getGroup(this.#read(), id);
  }

  /** Without an index the group comes first in the sidebar. */
  createSiteGroup(name: string, siteIds: string[] = [], index?: number, open = true): SiteGroup {
    const data = this.#read();
    const others = Object.values(data.groups);
    const group: SiteGroup = { id: createShortId(), name, siteIds: [], open, index: index ?? others.length };
    if (group.index !== others.length) {
      for (const other of others) if (other.index >= group.index) other.index++;
    }
    data.groups = { [group.id]: group, ...data.groups };
    moveSites(data, siteIds, group.id);
    this.#write(data);
    this.#services.analyticsV2.trackEvent("v2_site_group_created", { groupName: name });
    this.#trackMove(siteIds, name);
    return group;
  }

  /** Its sites go to the default group. Gives the group as it was. */
  deleteSiteGroup(id: string): SiteGroup {
    const data = this.#read();
    const group = getGroup(data, id);
    if (id === defaultGroupId) throw new Error("The default Site Group cannot be deleted");
    const { siteIds } = group;
    moveSites(data, siteIds, defaultGroupId);
    delete data.groups[id];
    for (const other of Object.values(data.groups)) if (other.index > group.index) other.index--;
    this.#write(data);
    this.#services.analyticsV2.trackEvent("v2_site_group_deleted", { groupName: group.name });
    this.#trackMove(siteIds, "Sites");
    return { ...group, siteIds };
  }

  renameSiteGroup(id: string, name: string): SiteGroup {
    const data = this.#read();
    const group = getGroup(data, id);
    const oldGroupName = group.name;
    group.name = name;
    this.#write(data);
    this.#services.analyticsV2.trackEvent("v2_site_group_renamed", { oldGroupName, newGroupName: name });
    return group;
  }

  /** Gives the groups that changed. Windows read them again when they are told to. */
  moveSitesToGroup(siteIds: string[], id: string, shouldRefetch = false): SiteGroup[] {
    const data = this.#read();
    getGroup(data, id);
    return this.#move(data, siteIds, id, shouldRefetch);
  }

  /** Gives the groups that the sites left. */
  deleteSitesFromGroups(siteIds: string[], shouldRefetch = false): SiteGroup[] {
    return this.#move(this.#read(), siteIds, undefined, shouldRefetch);
  }

  setGroupOpen(id: string, open = false): SiteGroup {
    const data = this.#read();
    const group = getGroup(data, id);
    group.open = open;
    this.#write(data);
    return group;
  }

  /** Gives the groups whose index changed. */
  moveGroupToIndex(id: string, index: number): SiteGroup[] {
    const data = this.#readWithAllSites();
    const changed = moveGroup(Object.values(data.groups), getGroup(data, id), index);
    this.#write(data);
    return changed;
  }

  getSortSitesByLastStarted(): boolean {
    return this.#read().sortSitesByLastStarted;
  }

  setSortSitesByLastStarted(sortSitesByLastStarted: boolean): boolean {
    this.#write({ ...this.#read(), sortSitesByLastStarted });
    return sortSitesByLastStarted;
  }

  getSidebarCollapsed(): boolean {
    return this.#read().sidebarCollapsed ?? false;
  }

  setSidebarCollapsed(sidebarCollapsed: boolean): boolean {
    this.#write({ ...this.#read(), sidebarCollapsed });
    return sidebarCollapsed;
  }

  /** Everything that a window needs to draw the sidebar, besides the sites. */
  describeSidebar() {
    const { groups, sortSitesByLastStarted, sidebarCollapsed = false } = this.#readWithAllSites();
    const lastStarted = Object.entries(this.#readOrganization()).map(([siteId, { sortData }]) => {
      return [siteId, sortData?.siteLastStartedTimestamp] as const;
    });
    return {
      siteGroups: Object.values(groups),
      sortSitesByLastStarted,
      sidebarCollapsed,
      /** By site id, in milliseconds since 1970. */
      siteLastStartedTimestamps: Object.fromEntries(lastStarted),
      /** By record, whether to show the notices about groups. Null until one is due for the first time. */
      notices: Object.fromEntries(
        [SHOW_CREATE_SITE_GROUP_CTA, SHOW_STARRED_SITE_GROUP_TOOLTIP].map((record) => {
          return [record, this.#services.userData.get<{ show: boolean | null }>(record, { show: false }).show];
        }),
      ),
    };
  }

  /** Null when the site was never started. */
  getSiteLastStartedTimestamp(siteId: string): number | null {
    if (!this.#currentOrganization) {
      // A query asks for all sites at once. One reading serves them.
      this.#currentOrganization = this.#readOrganization();
      queueMicrotask(() => (this.#currentOrganization = undefined));
    }
    return this.#currentOrganization[siteId]?.sortData?.siteLastStartedTimestamp ?? null;
  }

  updateSitesOrganizationData<Key extends keyof SiteOrganization>(update: {
    siteId: string;
    updateKey: Key;
    updateValue: SiteOrganization[Key];
  }): void {
    const { siteId, updateKey, updateValue } = update;
    const organization = this.#readOrganization();
    organization[siteId] = { ...organization[siteId], [updateKey]: updateValue };
    this.#writeOrganization(organization);
  }

  /** Also tells everyone who shows the site. */
  saveSortData({ siteId, sortData }: { siteId: string; sortData: SortData }): void {
    this.#storeIfPossible(() =>
      this.updateSitesOrganizationData({ siteId, updateKey: "sortData", updateValue: sortData }),
    );
    const { siteData } = this.#services;
    const site = siteData.getSite(siteId);
    if (site) siteData.emitSiteUpdate({ ...site.toJSON(), ...sortData });
  }

  #move(data: SiteGroupsData, siteIds: string[], id: string | undefined, shouldRefetch: boolean): SiteGroup[] {
    const changed = moveSites(data, siteIds, id);
    this.#write(data);
    if (shouldRefetch) this.#services.sendIPCEvent("refetchGroups");
    return changed;
  }

  #trackMove(siteIds: string[], groupName: string): void {
    this.#services.analyticsV2.trackEvent("v2_site_moved", {
      method: "context_menu",
      numSites: siteIds.length,
      groupName,
    });
  }

  #getSiteIds(): string[] {
    return Object.keys(this.#services.siteData.getSites());
  }

  #read(siteIds = this.#getSiteIds()): SiteGroupsData {
    const { userData } = this.#services;
    const organization = this.#forgetDeletedSites(siteIds);
    const { sortLastStartedEnabled } = userData.get<{ sortLastStartedEnabled?: boolean }>("persistence", {});
    const isStarred = (siteId: string) => organization[siteId]?.isStarred === true;
    const defaults = createDefaultGroups(siteIds, isStarred, sortLastStartedEnabled === true);
    return userData.get({ name: groupsRecord, defaults, persistDefaults: true });
  }

  #readWithAllSites(): SiteGroupsData {
    const siteIds = this.#getSiteIds();
    const data = this.#read(siteIds);
    const newSiteIds = siteIds.filter((siteId) => !Object.hasOwn(data.siteMap, siteId));
    if (newSiteIds.length > 0) {
      moveSites(data, newSiteIds, defaultGroupId);
      this.#storeIfPossible(() => this.#write(data));
    }
    return data;
  }

  /** For what is only noted in passing. On a full disk, people still have to see their sites, to delete some. */
  #storeIfPossible(store: () => void): void {
    try {
      store();
    } catch (error) {
      this.#services.orvelLogger.warn("The arrangement of the sites could not be stored.", { error });
    }
  }

  #write(data: SiteGroupsData): void {
    this.#services.userData.set(groupsRecord, data);
  }

  #readOrganization(): SitesOrganization {
    return this.#services.userData.get<SitesOrganization>(organizationRecord, {});
  }

  #writeOrganization(organization: SitesOrganization): void {
    this.#services.userData.set(organizationRecord, organization);
    this.#currentOrganization = undefined;
  }

  #forgetDeletedSites(siteIds: string[]): SitesOrganization {
    const organization = this.#readOrganization();
    const known = new Set(siteIds);
    const deletedIds = Object.keys(organization).filter((siteId) => !known.has(siteId));
    for (const siteId of deletedIds) delete organization[siteId];
    if (deletedIds.length > 0) this.#storeIfPossible(() => this.#writeOrganization(organization));
    return organization;
  }
}

function getGroup(data: SiteGroupsData, id: string): SiteGroup {
  const group = findGroup(data, id);
  if (!group) throw new Error(`Group with id ${id} does not exist.`);
  return group;
}
