import { action, makeObservable, observableRef } from "mobx";
import type { SiteStatus } from "../../shared/constants/siteStatuses.ts";
import { Site } from "../../shared/models/Site.ts";
import type { SiteJSON } from "../../shared/types/SiteJSON.ts";
import type { SiteMessage } from "../../shared/types/SiteMessage.ts";
import type { SitesStore } from "./SitesStore.ts";

/** One site, for the components that show it. */
export class SiteStore {
  /** Replace its members, but don't change objects in them: they belong to this window's copy of the registry. */
  siteData: Site;
  readonly #sites: SitesStore;

  constructor(record: SiteJSON, sites: SitesStore) {
    this.siteData = new Site(record);
    this.#sites = sites;
    makeObservable(this, { siteData: observableRef, replaceSiteData: action });
  }

  get id(): string {
    return this.siteData.id;
  }

  get name(): string {
    return this.siteData.name;
  }

  /** The id of the site on a hosting platform that this one is connected to. */
  get siteDataRemoteSiteId(): string | undefined {
    return this.siteData.hostConnections?.[0]?.remoteSiteId;
  }

  get siteStatus(): SiteStatus | undefined {
    return this.#sites.getSiteStatusBySiteId(this.id);
  }

  get siteMessage(): SiteMessage | undefined {
    return this.#sites.getSiteMessageBySiteId(this.id);
  }

  /** Ignores a record that hasn't changed, so that only changed sites re-render. */
  replaceSiteData(record: SiteJSON): void {
    if (JSON.stringify(record) !== JSON.stringify(this.siteData)) this.siteData = new Site(record);
  }
}
