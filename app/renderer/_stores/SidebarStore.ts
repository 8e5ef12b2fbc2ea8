import { action, makeObservable, observable, observableRef, observableStruct } from "mobx";
import type { ListedSite, SiteGroup } from "../_graphql/answers.ts";
import { pageContext } from "../_helpers/pageContext.ts";

type SidebarContent = Pick<
  SidebarStore,
  "sites" | "sortSitesByLastStarted" | "siteGroups" | "sidebarCollapsed" | "error"
>;

/**
 * All sites and their groups, as the sidebar shows them. The store begins with what the page came with, and follows the
 * GraphQL cache as soon as that has loaded (`sitesInCache.ts`).
 */
export class SidebarStore {
  sites: readonly ListedSite[] = [];
  sortSitesByLastStarted = false;
  siteGroups: readonly SiteGroup[] = [];
  sidebarCollapsed = false;
  /** Why the groups could not be loaded. */
  error: Error | undefined = undefined;

  constructor() {
    const { appState, sidebar, sites } = pageContext;
    if (sidebar) {
      this.sites = Object.values(sites).map(({ id, name, domain, path }): ListedSite => {
        const status = appState.siteStatuses[id] ?? "halted";
        const siteLastStartedTimestamp = sidebar.siteLastStartedTimestamps[id] ?? null;
        return { __typename: "Site", id, name, domain, path, status, siteLastStartedTimestamp };
      });
      this.sortSitesByLastStarted = sidebar.sortSitesByLastStarted;
      this.siteGroups = sidebar.siteGroups.map((group) => ({ ...group, __typename: "SiteGroup" }));
      this.sidebarCollapsed = sidebar.sidebarCollapsed;
    }
    makeObservable(this, {
      sites: observableRef,
      sortSitesByLastStarted: observable,
      siteGroups: observableStruct,
      sidebarCollapsed: observable,
      error: observableRef,
      update: action,
    });
  }

  update(content: Partial<SidebarContent>): void {
    Object.assign(this, content);
  }
}
