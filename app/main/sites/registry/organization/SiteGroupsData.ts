export interface SiteGroup {
  id: string;
  name: string;
  /** In the order in which the sidebar shows them. */
  siteIds: string[];
  /** Whether the sidebar shows the sites. */
  open: boolean;
  /** Counted from 0. The sidebar lists the highest first. */
  index: number;
}

/** The arrangement of the sidebar, as it is stored. */
export interface SiteGroupsData {
  /** The group of each site. */
  siteMap: Record<string, string>;
  /** In the order in which clients get them. */
  groups: Record<string, SiteGroup>;
  sortSitesByLastStarted: boolean;
  sidebarCollapsed?: boolean;
}
