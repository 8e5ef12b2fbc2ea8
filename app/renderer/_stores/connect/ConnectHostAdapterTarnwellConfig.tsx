import { ConnectDirection } from "../../../shared/constants/connect.ts";
import { ORVELWP_LINKS } from "../../../shared/constants/links.ts";
import { HostId } from "../../../shared/constants/siteRecords.ts";
import { getTarnwellApp } from "../../../shared/constants/tarnwellApp.ts";
import type { SyncInstructions } from "../../../shared/types/ConnectManifest.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import type { TarnwellDezorOzizArgs, TarnwellPushPullSiteArgs } from "../../../shared/types/TarnwellTransfer.ts";
import {
  ConnectHostAdapterTarnwellIcon,
  ConnectHostAdapterTarnwellLogo,
} from "../../_components/icons/ProviderLogo.tsx";
import { analyticsV2 } from "../../_helpers/analyticsV2.ts";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import type { SiteStore } from "../SiteStore.ts";
import type { TarnwellStore } from "../TarnwellStore.ts";
import { cacheForConnection } from "./cacheForConnection.ts";
import type { ConnectEnvironment, ConnectHostAdapterConfig, PushPullSiteOptions } from "./ConnectHostAdapterConfig.ts";
import { ConnectHostAdapterTarnwellRemoteSite } from "./ConnectHostAdapterTarnwellRemoteSite.tsx";
import type { ConnectStore } from "./ConnectStore.ts";
import type { ConnectUserStore } from "./ConnectUsersStore.ts";
import { tellFailedTransfer } from "./tellFailedTransfer.ts";

type TarnwellSiteOptions = PushPullSiteOptions<ConnectHostAdapterTarnwellRemoteSite>;

/** The older hosting platform. */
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
  readonly #listSites = cacheForConnection(() => ipcAsync("tarnwellAPI:listSites"));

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
    const sites = await this.#listSites(connection);
    return sites.map((site) => new ConnectHostAdapterTarnwellRemoteSite(site, connection.user, this.#connect));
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
    const request = {
      ...describeTransfer(site, remoteSite, connectEnvironment),
      includeSql: true,
      // Newer files of another site would get mixed up with the older ones of this one.
      fullSync: true,
      requiresProvisioning: !isExistingLocalSite,
      connection: remoteSite.describeConnection(connectEnvironment),
    };
    void this.#transfer(ConnectDirection.PULL, request, () => ipcAsync("pullService:pull-to-site", request));
  }

  pullSite(options: TarnwellSiteOptions): void {
    this.#transferSite(ConnectDirection.PULL, options, describeAll(options));
  }

  pushSite(options: TarnwellSiteOptions): void {
    this.#transferSite(ConnectDirection.PUSH, options, describeAll(options));
  }

  pullDb(options: TarnwellSiteOptions): void {
    this.#transferSite(ConnectDirection.PULL, options, onlyDatabase);
  }

  pushDb(options: TarnwellSiteOptions): void {
    this.#transferSite(ConnectDirection.PUSH, options, onlyDatabase);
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
    const request = {
      ...describeTransfer($site.siteData.toJSON(), remoteSite, connectEnvironment),
      includeSql: includeDatabase,
      fullSync: forceSyncAllFiles,
      partialMigrationID: manifestRequestToken,
      syncInstructions,
    };
    const channel = connectDirection === ConnectDirection.PULL ? "pullService:pull" : "pushService:push";
    void this.#transfer(connectDirection, request, () => ipcAsync(channel, request));
  }

  #transferSite(
    direction: ConnectDirection,
    { $site, remoteSite, connectEnvironment }: TarnwellSiteOptions,
    content: Pick<TarnwellPushPullSiteArgs, "includeSql" | "fullSync" | "dbOnly">,
  ): void {
    const request = { ...describeTransfer($site.siteData.toJSON(), remoteSite, connectEnvironment), ...content };
    const channel = direction === ConnectDirection.PULL ? "pullService:pull-to-site" : "pushService:push-to-site";
    void this.#transfer(direction, request, () => ipcAsync(channel, request));
  }

  /** The main process tells people how the transfer ends, unless it could not even be asked. */
  async #transfer(
    direction: ConnectDirection,
    request: TarnwellPushPullSiteArgs & Partial<TarnwellDezorOzizArgs>,
    start: () => Promise<boolean>,
  ): Promise<void> {
    const { syncInstructions, includeSql, environment, requiresProvisioning = false, localSite } = request;
    const record = analyticsV2.trackEventWithStatus(`v2_connect_${direction}`, {
      host: this.usageName,
      changedFiles: syncInstructions ? Object.values(syncInstructions).flat().length : "unknown",
      includeDatabase: includeSql,
      isDezorOzizViewer: syncInstructions !== undefined,
      remoteEnvironment: environment,
      requiresProvisioning,
    });
    record("start");
    try {
      record((await start()) ? "success" : "failure");
    } catch (error) {
      record("failure");
      tellFailedTransfer(localSite.id, this.id, direction, error);
    }
  }
}

const describeAll = ({ includeDatabase = false }: TarnwellSiteOptions) => ({
  includeSql: includeDatabase,
  fullSync: true,
});
const onlyDatabase = { includeSql: true, fullSync: false, dbOnly: true };

function describeTransfer(
  localSite: SiteJSON,
  { id }: ConnectHostAdapterTarnwellRemoteSite,
  environment: ConnectEnvironment,
): Pick<TarnwellPushPullSiteArgs, "tarnwellSiteID" | "environment" | "localSite"> {
  if (environment === "development") throw new Error("Tarnwell has no development environments.");
  return { tarnwellSiteID: id, environment, localSite };
}
