import { action, makeObservable, observable, observableRef, when } from "mobx";
import type { HostId } from "../../shared/constants/siteRecords.ts";
import type { SiteStatus } from "../../shared/constants/siteStatuses.ts";
import { updateHostConnection } from "../../shared/helpers/hostConnections.ts";
import { stripProtocol } from "../../shared/helpers/urlProtocol.ts";
import { Site } from "../../shared/models/Site.ts";
import type { HostConnection, SiteJSON } from "../../shared/types/SiteJSON.ts";
import type { SiteMessage } from "../../shared/types/SiteMessage.ts";
import { SiteRegistry } from "../_helpers/mainProcess.ts";
import { getHostUserAccountId } from "./connect/getHostUserAccountId.ts";
import { SiteConnectStore } from "./SiteConnectStore.ts";
import type { SitesStore } from "./SitesStore.ts";

/** One site, for the components that show it. */
export class SiteStore {
  /** Replace its members, but don't change objects in them: they belong to this window's copy of the registry. */
  siteData: Site;
  /** For add-ons that offer localhost routing through a proxy of their own. */
  proxyUrl: string | undefined = undefined;
  /** For add-ons that know it. */
  hasWpCacheEnabled: boolean | undefined = undefined;
  readonly $connect: SiteConnectStore;
  readonly #sites: SitesStore;

  constructor(record: SiteJSON, sites: SitesStore) {
    this.siteData = new Site(record);
    this.#sites = sites;
    this.$connect = new SiteConnectStore(this, sites);
    makeObservable(this, {
      siteData: observableRef,
      proxyUrl: observable,
      hasWpCacheEnabled: observable,
      replaceSiteData: action,
      updateHostConnection: action,
    });
  }

  get id(): string {
    return this.siteData.id;
  }

  get name(): string {
    return this.siteData.name;
  }

  get url(): string {
    return this.siteData.url;
  }

  /** The address that visitors use, without its protocol. */
  get host(): string {
    return stripProtocol(this.url);
  }

  get adminUrl(): string {
    const proxyUrl = globalThis.localhostRouting ? this.proxyUrl : undefined;
    return `${proxyUrl ?? this.siteData.backendUrl}/wp-admin/`;
  }

  /** The connection to a site on a hosting platform. */
  get _siteDataRemote(): HostConnection | undefined {
    return this.siteData.hostConnections?.[0];
  }

  get siteDataHostId(): HostId | undefined {
    return this._siteDataRemote?.hostId;
  }

  get siteDataUserId(): string | undefined {
    return this._siteDataRemote?.userId;
  }

  get siteDataAccountId(): string | undefined {
    return this._siteDataRemote?.accountId;
  }

  get siteDataRemoteSiteId(): string | undefined {
    return this._siteDataRemote?.remoteSiteId;
  }

  get siteDataRemoteSiteEnv(): unknown {
    return this._siteDataRemote?.remoteSiteEnv;
  }

  get siteDataDezorOziz(): boolean | undefined {
    return this._siteDataRemote?.dezorOziz;
  }

  get siteDataDatabaseOnly(): boolean | undefined {
    return this._siteDataRemote?.databaseOnly;
  }

  get siteDataIncludeDatabase(): boolean | undefined {
    return this._siteDataRemote?.database;
  }

  get siteDataHostUser(): { hostId: HostId; userId: string } | undefined {
    const { hostId, userId } = this._siteDataRemote ?? {};
    return hostId && userId ? { hostId, userId } : undefined;
  }

  get siteDataHostAccount(): { hostId: HostId; accountId: string } | undefined {
    const { hostId, accountId } = this._siteDataRemote ?? {};
    return hostId && accountId ? { hostId, accountId } : undefined;
  }

  get hostUserAccountId(): string | undefined {
    const { hostId, userId, accountId } = this._siteDataRemote ?? {};
    return getHostUserAccountId(hostId, userId, accountId);
  }

  get siteStatus(): SiteStatus | undefined {
    return this.#sites.getSiteStatusBySiteId(this.id);
  }

  get siteMessage(): SiteMessage | undefined {
    return this.#sites.getSiteMessageBySiteId(this.id);
  }

  get siteRunning(): boolean {
    return this.siteStatus === "running";
  }

  /** Resolves as soon as the site is running, however long that takes. */
  get verifyRunning(): Promise<true> {
    return when(() => this.siteRunning).then(() => true);
  }

  /** Ignores a record that hasn't changed, so that only changed sites re-render. */
  replaceSiteData(record: SiteJSON): void {
    if (JSON.stringify(record) !== JSON.stringify(this.siteData)) this.siteData = new Site(record);
  }

  /** Stores the given members, or all. */
  async saveToDisk(changes: Partial<SiteJSON> = this.siteData.toJSON()): Promise<void> {
    await SiteRegistry.updateSite(this.id, changes);
  }

  /** Replaces the connection, or removes it without a `hostId`. Pass the returned members to `saveToDisk`. */
  updateHostConnection(connection: Partial<HostConnection> = {}): Pick<SiteJSON, "hostConnections"> {
    const changes = updateHostConnection({ ...connection, site: {} });
    this.siteData = new Site({ ...this.siteData.toJSON(), ...changes });
    return changes;
  }

  async removeConnectData(save = true): Promise<void> {
    const changes = this.updateHostConnection();
    if (save) await this.saveToDisk(changes);
  }
}
