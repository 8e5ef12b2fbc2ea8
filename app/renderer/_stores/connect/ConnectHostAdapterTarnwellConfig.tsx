import { ConnectDirection } from "../../../shared/constants/connect.ts";
import { ORVELWP_LINKS } from "../../../shared/constants/links.ts";
import { HostId } from "../../../shared/constants/siteRecords.ts";
import { getTarnwellApp } from "../../../shared/constants/tarnwellApp.ts";
import type { SyncInstructions } from "../../../shared/types/ConnectManifest.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import type { TarnwellPushPullSiteArgs } from "../../../shared/types/TarnwellTransfer.ts";
import {
  ConnectHostAdapterTarnwellIcon,
  ConnectHostAdapterTarnwellLogo,
} from "../../_components/icons/ProviderLogo.tsx";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import type { SiteStore } from "../SiteStore.ts";
import type { TarnwellStore } from "../TarnwellStore.ts";
import { cacheForConnection } from "./cacheForConnection.ts";
import {
  type ConnectEnvironment,
  type ConnectHostAdapterConfig,
  describeConnection,
  type PushPullSiteOptions,
} from "./ConnectHostAdapterConfig.ts";
import { ConnectHostAdapterTarnwellRemoteSite } from "./ConnectHostAdapterTarnwellRemoteSite.tsx";
import type { ConnectStore } from "./ConnectStore.ts";
import type { ConnectUserStore } from "./ConnectUsersStore.ts";

type TarnwellSiteOptions = PushPullSiteOptions<ConnectHostAdapterTarnwellRemoteSite>;

export class ConnectHostAdapterTarnwellConfig implements ConnectHostAdapterConfig {
  readonly id = HostId.TARNWELL;
  readonly name = "Tarnwell";
  readonly usageName = "TW";
  readonly icon = ConnectHostAdapterTarnwellIcon;
  readonly logo = ConnectHostAdapterTarnwellLogo;
  readonly helpUrl = getTarnwellApp().orvelHelpUrl;
  readonly profileUrl = ORVELWP_LINKS.TARNWELL_PROFILE;
  readonly #account: TarnwellStore;
  readonly #connect: ConnectStore;
  readonly #siteLists = cacheForConnection(() => ipcAsync("tarnwellAPI:listSites"));

  constructor(account: TarnwellStore, connect: ConnectStore) {
    this.#account = account;
    this.#connect = connect;
  }

  get userId(): string | undefined {
    return this.#account.user?.username;
  }

  get isAuthenticated(): Promise<boolean> {
    return ipcAsync("tarnwellAPI:getAuthStatus");
  }

  async checkStagingForRemoteSite($site: SiteStore, remoteSiteId: string) {
    const remoteSite = await this.#connect.$remoteSites.$site.requestRemoteSiteForConnection($site, remoteSiteId);
    const { staging_enabled } = (remoteSite as ConnectHostAdapterTarnwellRemoteSite).remoteSite;
    return { stagingEnabled: staging_enabled, remoteSite };
  }

  async requestRemoteSites(connection: ConnectUserStore): Promise<ConnectHostAdapterTarnwellRemoteSite[]> {
    const sites = await this.#siteLists.ask(connection);
    return sites.map((site) => new ConnectHostAdapterTarnwellRemoteSite(site, connection.user, this.#connect));
  }

  forgetRemoteSites(connection: ConnectUserStore): void {
    this.#siteLists.forget(connection);
  }

  async requestRemoteSite({ user }: ConnectUserStore, remoteSiteId: string) {
    const site = await ipcAsync("tarnwellAPI:getRemoteSite", remoteSiteId);
    return new ConnectHostAdapterTarnwellRemoteSite(site, user, this.#connect);
  }

  pullSiteNew(
    site: SiteJSON,
    remoteSite: ConnectHostAdapterTarnwellRemoteSite,
    connectEnvironment: ConnectEnvironment,
    isExistingLocalSite: boolean,
  ): void {
    this._pushPullSite(ConnectDirection.PULL, {
      ...describePlaces(site, remoteSite, connectEnvironment),
      includeSql: true,
      // Newer files of another site would get mixed up with the older ones of this one.
      fullSync: true,
      requiresProvisioning: !isExistingLocalSite,
      connection: remoteSite.describeConnection(connectEnvironment),
    });
  }

  pullSite(options: TarnwellSiteOptions): void {
    this._pushPullSite(ConnectDirection.PULL, describeAll(options));
  }

  pushSite(options: TarnwellSiteOptions): void {
    this._pushPullSite(ConnectDirection.PUSH, describeAll(options));
  }

  pullDb(options: TarnwellSiteOptions): void {
    this._pushPullSite(ConnectDirection.PULL, describeDatabase(options));
  }

  pushDb(options: TarnwellSiteOptions): void {
    this._pushPullSite(ConnectDirection.PUSH, describeDatabase(options));
  }

  syncFromDezorOziz(
    $site: SiteStore,
    remoteSite: ConnectHostAdapterTarnwellRemoteSite,
    connectDirection: ConnectDirection,
    includeDatabase: boolean,
    connectEnvironment: ConnectEnvironment,
    forceSyncAllFiles: boolean,
    syncInstructions: SyncInstructions,
    manifestRequestToken: string | number,
  ): void {
    const choices = { database: includeDatabase, databaseOnly: false, dezorOziz: true };
    const channel = connectDirection === ConnectDirection.PULL ? "pullService:pull" : "pushService:push";
    ipcAsync(channel, {
      ...describePlaces($site.siteData, remoteSite, connectEnvironment),
      includeSql: includeDatabase,
      fullSync: forceSyncAllFiles,
      partialMigrationID: manifestRequestToken,
      syncInstructions,
      connection: describeConnection({ $site, remoteSite, connectEnvironment }, choices),
    }).catch(reportError);
  }

  _pushPullSite(direction: ConnectDirection, request: TarnwellPushPullSiteArgs): void {
    const channel = direction === ConnectDirection.PULL ? "pullService:pull-to-site" : "pushService:push-to-site";
    ipcAsync(channel, request).catch(reportError);
  }
}

const describeAll = ({ includeDatabase = false, ...options }: TarnwellSiteOptions): TarnwellPushPullSiteArgs => ({
  ...describePlaces(options.$site.siteData, options.remoteSite, options.connectEnvironment),
  includeSql: includeDatabase,
  fullSync: true,
  connection: describeConnection(options, { database: includeDatabase, databaseOnly: false, dezorOziz: false }),
});

const describeDatabase = (options: TarnwellSiteOptions): TarnwellPushPullSiteArgs => ({
  ...describePlaces(options.$site.siteData, options.remoteSite, options.connectEnvironment),
  includeSql: true,
  fullSync: false,
  dbOnly: true,
  connection: describeConnection(options, { database: true, databaseOnly: true, dezorOziz: false }),
});

function describePlaces(
  localSite: SiteJSON,
  { id: tarnwellSiteID }: ConnectHostAdapterTarnwellRemoteSite,
  environment: ConnectEnvironment,
) {
  if (environment === "development") throw new Error("Tarnwell has no development environments.");
  return { localSite, tarnwellSiteID, environment };
}
