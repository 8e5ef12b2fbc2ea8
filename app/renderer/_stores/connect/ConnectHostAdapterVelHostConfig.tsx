import { ConnectDirection } from "../../../shared/constants/connect.ts";
import { installDomains } from "../../../shared/constants/endpoints.ts";
import { ORVELWP_LINKS } from "../../../shared/constants/links.ts";
import { HostId } from "../../../shared/constants/siteRecords.ts";
import type { ConnectArgs } from "../../../shared/types/ConnectArgs.ts";
import type { SyncInstructions } from "../../../shared/types/ConnectManifest.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import { ConnectHostAdapterVelIcon, ConnectHostAdapterVelLogo } from "../../_components/icons/ProviderLogo.tsx";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import type { SiteStore } from "../SiteStore.ts";
import type { VelStore } from "../VelStore.ts";
import { cacheForConnection } from "./cacheForConnection.ts";
import {
  type ConnectEnvironment,
  type ConnectHostAdapterConfig,
  describeConnection,
  type PushPullSiteOptions,
} from "./ConnectHostAdapterConfig.ts";
import { ConnectHostAdapterVelRemoteSite, findInstall } from "./ConnectHostAdapterVelRemoteSite.tsx";
import type { ConnectStore } from "./ConnectStore.ts";
import type { ConnectUserStore } from "./ConnectUsersStore.ts";

type VelSiteOptions = PushPullSiteOptions<ConnectHostAdapterVelRemoteSite>;

/** What the platform needs to know of an environment to compare files. */
interface InstallDetails {
  install: { id: string; name: string };
  primaryDomain: string;
}

export class ConnectHostAdapterVelHostConfig implements ConnectHostAdapterConfig {
  readonly id = HostId.VEL;
  readonly name = "Veltrane";
  readonly usageName = "VEL";
  readonly icon = ConnectHostAdapterVelIcon;
  readonly logo = ConnectHostAdapterVelLogo;
  readonly profileUrl = ORVELWP_LINKS.VELTRANE_PROFILE;
  readonly #account: VelStore;
  readonly #connect: ConnectStore;
  readonly #siteLists = cacheForConnection(() => ipcAsync("capi:getSitesList"));

  constructor(account: VelStore, connect: ConnectStore) {
    this.#account = account;
    this.#connect = connect;
  }

  static async getInstallDetails(
    { remoteSite, remoteSiteName }: ConnectHostAdapterVelRemoteSite,
    environment: ConnectEnvironment,
  ): Promise<InstallDetails> {
    const { installs } = remoteSite;
    const { id, name } = installs?.length ? (findInstall(installs, environment) ?? {}) : remoteSite;
    if (!id || !name) throw new Error(`${remoteSiteName} has no ${environment} environment.`);
    const { primaryDomain } = await ipcAsync("capi:getInstall", id);
    return { install: { id, name }, primaryDomain: primaryDomain || `${name}.${installDomains.web}` };
  }

  get userId(): string | undefined {
    return this.#account.userId;
  }

  get isAuthenticated(): boolean {
    return this.#account.authed;
  }

  /** Every site of this platform can have a staging environment. */
  async checkStagingForRemoteSite({ $connect }: SiteStore, remoteSiteId: string) {
    const remoteSite = $connect.$user && (await this.requestRemoteSite($connect.$user, remoteSiteId));
    return { stagingEnabled: true, remoteSite };
  }

  async requestRemoteSites(connection: ConnectUserStore): Promise<ConnectHostAdapterVelRemoteSite[]> {
    const sites = await this.#siteLists.ask(connection);
    return sites.map((site) => new ConnectHostAdapterVelRemoteSite(site, connection.user, this.#connect));
  }

  forgetRemoteSites(connection: ConnectUserStore): void {
    this.#siteLists.forget(connection);
  }

  async requestRemoteSite(connection: ConnectUserStore, remoteSiteId: string) {
    const sites = await this.requestRemoteSites(connection);
    return sites.find(({ id }) => id === remoteSiteId);
  }

  pullSiteNew(
    site: SiteJSON,
    remoteSite: ConnectHostAdapterVelRemoteSite,
    connectEnvironment: ConnectEnvironment,
    isExistingLocalSite: boolean,
  ): void {
    this._pushPullSite(ConnectDirection.PULL, {
      ...describePlaces(site, remoteSite, connectEnvironment),
      includeSql: true,
      requiresProvisioning: !isExistingLocalSite,
      connection: remoteSite.describeConnection(connectEnvironment),
    });
  }

  pullSite(options: VelSiteOptions): void {
    this._pushPullSite(ConnectDirection.PULL, describeAll(options));
  }

  pushSite(options: VelSiteOptions): void {
    this._pushPullSite(ConnectDirection.PUSH, describeAll(options));
  }

  pullDb(options: VelSiteOptions): void {
    this._pushPullSite(ConnectDirection.PULL, describeDatabase(options));
  }

  pushDb(options: VelSiteOptions): void {
    this._pushPullSite(ConnectDirection.PUSH, describeDatabase(options));
  }

  syncFromDezorOziz(
    $site: SiteStore,
    remoteSite: ConnectHostAdapterVelRemoteSite,
    connectDirection: ConnectDirection,
    includeDatabase: boolean,
    connectEnvironment: ConnectEnvironment,
    forceSyncAllFiles: boolean,
    { add, rm, ln, mkdir }: SyncInstructions,
  ): void {
    const choices = { database: includeDatabase, databaseOnly: false, dezorOziz: true };
    this._pushPullSite(connectDirection, {
      ...describePlaces($site, remoteSite, connectEnvironment),
      includeSql: includeDatabase,
      isDezorOziz: true,
      files: [...add, ...rm, ...ln, ...mkdir],
      removedFiles: rm,
      keepsNewerFiles: !forceSyncAllFiles,
      connection: describeConnection({ $site, remoteSite, connectEnvironment }, choices),
    });
  }

  _pushPullSite(direction: ConnectDirection, request: ConnectArgs): void {
    const channel = direction === ConnectDirection.PULL ? "velPullService:pull" : "velPushService:push";
    ipcAsync(channel, request).catch(reportError);
  }
}

const describeAll = ({ includeDatabase = false, ...options }: VelSiteOptions): ConnectArgs => ({
  ...describePlaces(options.$site, options.remoteSite, options.connectEnvironment),
  includeSql: includeDatabase,
  connection: describeConnection(options, { database: includeDatabase, databaseOnly: false, dezorOziz: false }),
});

/** A transfer of no files, with the database. */
const describeDatabase = (options: VelSiteOptions): ConnectArgs => ({
  ...describePlaces(options.$site, options.remoteSite, options.connectEnvironment),
  includeSql: true,
  isDezorOziz: true,
  files: [],
  connection: describeConnection(options, { database: true, databaseOnly: true, dezorOziz: false }),
});

/** If the remote site has lost the environment, the main process tells people so. */
function describePlaces(
  { id: localSiteId }: Pick<SiteJSON, "id">,
  { id: veltraneSiteId, remoteSite, remoteSiteName }: ConnectHostAdapterVelRemoteSite,
  environment: ConnectEnvironment,
) {
  const { id: veltraneInstallId, name: veltraneInstallName } = findInstall(remoteSite.installs, environment) ?? {};
  return { localSiteId, veltraneSiteId, veltraneInstallId, veltraneInstallName, environment, remoteSiteName };
}
