import { action, makeObservable, observableRef } from "mobx";
import type { SiteStatus } from "../../shared/constants/siteStatuses.ts";
import { Site } from "../../shared/models/Site.ts";
import type { SiteJSON } from "../../shared/types/SiteJSON.ts";
import type { SiteMessage } from "../../shared/types/SiteMessage.ts";
import type { SitesStore } from "./SitesStore.ts";

/** One site, for whatever shows it. */
export class SiteStore {
  /** Its members may be replaced, but what they hold belongs to the window's copy of the registry. */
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

  /** Of the site on a hosting platform to which this one is connected. */
  get siteDataRemoteSiteId(): string | undefined {
    return this.siteData.hostConnections?.[0]?.remoteSiteId;
  }

  get siteStatus(): SiteStatus | undefined {
    return this.#sites.getSiteStatusBySiteId(this.id);
  }

  get siteMessage(): SiteMessage | undefined {
    return this.#sites.getSiteMessageBySiteId(this.id);
  }

  /** A record that says the same changes nothing, so that only what has changed is drawn anew. */
  replaceSiteData(record: SiteJSON): void {
    if (JSON.stringify(record) !== JSON.stringify(this.siteData)) this.siteData = new Site(record);
  }
}
