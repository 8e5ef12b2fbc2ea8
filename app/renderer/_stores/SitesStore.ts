import { action, computed, makeObservable, observableRef, observableShallow } from "mobx";
import type { SiteStatus } from "../../shared/constants/siteStatuses.ts";
import type { SiteJSON } from "../../shared/types/SiteJSON.ts";
import type { SiteMessage } from "../../shared/types/SiteMessage.ts";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import { SiteData } from "../_helpers/SiteData.ts";
import type { ConnectStore } from "./connect/ConnectStore.ts";
import { SiteStore } from "./SiteStore.ts";

/** All sites with their statuses and messages. The store follows the main process and saves nothing itself. */
export class SitesStore {
  /** By site id, like the maps below. Sites are in the order in which they arrived. */
  _sites = new Map<string, SiteStore>();
  _siteStatuses = new Map<string, SiteStatus>();
  _siteMessages = new Map<string, SiteMessage>();
  /** Missing until the first screen is there. */
  $connect: ConnectStore | undefined = undefined;

  constructor() {
    makeObservable(this, {
      _sites: observableShallow,
      _siteStatuses: observableShallow,
      _siteMessages: observableShallow,
      $connect: observableRef,
      setConnectStore: action,
      sites: computed,
      updateSiteStoreMap: action,
      addNewOrUpdateExistingSite: action,
      setSiteStatuses: action,
      forceClearSiteMessage: action,
      _updateSiteMessage: action,
    });
    this.refreshSites();
    onIPCEvent("refreshSites", () => this.refreshSites());
    onIPCEvent("updateSiteMessage", (siteId, message) => this._updateSiteMessage(siteId, message));
  }

  get sites(): SiteStore[] {
    return [...this._sites.values()];
  }

  setConnectStore(connect: ConnectStore): void {
    this.$connect = connect;
  }

  getSiteStoreBySiteId(siteId: string): SiteStore | undefined {
    return this._sites.get(siteId);
  }

  getSiteStatusBySiteId(siteId: string): SiteStatus | undefined {
    return this._siteStatuses.get(siteId);
  }

  getSiteMessageBySiteId(siteId: string): SiteMessage | undefined {
    return this._siteMessages.get(siteId);
  }

  refreshSites(sites = SiteData.getSites()): void {
    this.updateSiteStoreMap(sites);
  }

  updateSiteStoreMap(sites: Readonly<Record<string, SiteJSON>> = {}): void {
    for (const record of Object.values(sites)) this.addNewOrUpdateExistingSite(record);
    for (const [siteId, store] of this._sites) {
      if (Object.hasOwn(sites, siteId)) continue;
      this._sites.delete(siteId);
      store.$connect.stopListening();
    }
  }

  addNewOrUpdateExistingSite(record: SiteJSON): void {
    const known = this._sites.get(record.id);
    if (known) known.replaceSiteData(record);
    else this._sites.set(record.id, new SiteStore(record, this));
  }

  /** Sites that are missing in `statuses` keep their status. */
  setSiteStatuses(statuses: Record<string, SiteStatus>): void {
    for (const [siteId, status] of Object.entries(statuses)) this._siteStatuses.set(siteId, status);
  }

  /** For add-ons whose work on a site has ended without a last message. */
  forceClearSiteMessage(siteId: string, status: SiteStatus = "running"): void {
    this._siteMessages.delete(siteId);
    this._siteStatuses.set(siteId, status);
  }

  _updateSiteMessage(siteId: string, message: SiteMessage | string | null): void {
    if (message === null) this._siteMessages.delete(siteId);
    else this._siteMessages.set(siteId, typeof message === "string" ? { label: message, stripes: true } : message);
  }
}
