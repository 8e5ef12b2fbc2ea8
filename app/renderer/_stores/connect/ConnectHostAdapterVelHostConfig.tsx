import { ConnectDirection } from "../../../shared/constants/connect.ts";
import { installDomains } from "../../../shared/constants/endpoints.ts";
import { ORVELWP_LINKS } from "../../../shared/constants/links.ts";
import { MINIMUM_RSYNC_VERSION } from "../../../shared/constants/rsyncVersion.ts";
import { HostId } from "../../../shared/constants/siteRecords.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { ConnectArgs } from "../../../shared/types/ConnectArgs.ts";
import type { SyncInstructions } from "../../../shared/types/ConnectManifest.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import { ConnectHostAdapterVelIcon, ConnectHostAdapterVelLogo } from "../../_components/icons/ProviderLogo.tsx";
import { analyticsV2 } from "../../_helpers/analyticsV2.ts";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import type { SiteStore } from "../SiteStore.ts";
import type { VelStore } from "../VelStore.ts";
import { cacheForConnection } from "./cacheForConnection.ts";
import type { ConnectEnvironment, ConnectHostAdapterConfig, PushPullSiteOptions } from "./ConnectHostAdapterConfig.ts";
import { ConnectHostAdapterVelRemoteSite, findInstall } from "./ConnectHostAdapterVelRemoteSite.tsx";
import type { ConnectStore } from "./ConnectStore.ts";
import type { ConnectUserStore } from "./ConnectUsersStore.ts";
import { tellFailedTransfer } from "./tellFailedTransfer.ts";

type VelSiteOptions = PushPullSiteOptions<ConnectHostAdapterVelRemoteSite>;

interface VelTransfer extends VelSiteOptions {
  connectDirection: ConnectDirection;
  /** The files that somebody has chosen. Without a list, everything is transferred. */
  filesList?: string[];
  removedFiles?: string[];
  keepsNewerFiles?: boolean;
  /** The local site has just been added. */
  requiresProvisioning?: boolean;
}

/** What the platform needs to know of the environment that is pushed to or pulled from. */
interface InstallDetails {
  install: { id: string; name: string };
  primaryDomain: string;
}

/** The main hosting platform. */
export class ConnectHostAdapterVelHostConfig implements ConnectHostAdapterConfig {
  readonly id = HostId.VEL;
  readonly name = "Veltrane";
  readonly usageName = "VEL";
  readonly icon = ConnectHostAdapterVelIcon;
  readonly logo = ConnectHostAdapterVelLogo;
  readonly profileUrl = ORVELWP_LINKS.VELTRANE_PROFILE;
  readonly #account: VelStore;
  readonly #connect: ConnectStore;
  readonly #listSites = cacheForConnection(() => ipcAsync("capi:getSitesList"));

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
    const sites = await this.#listSites(connection);
    return sites.map((site) => new ConnectHostAdapterVelRemoteSite(site, connection.user, this.#connect));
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
    void this._pushPullSite({
      $site: this.#connect.getSiteStore(site),
      remoteSite,
      connectEnvironment,
      connectDirection: ConnectDirection.PULL,
      includeDatabase: true,
      requiresProvisioning: !isExistingLocalSite,
    });
  }

  pullSite(options: VelSiteOptions): void {
    void this._pushPullSite({ ...options, connectDirection: ConnectDirection.PULL });
  }

  pushSite(options: VelSiteOptions): void {
    void this._pushPullSite({ ...options, connectDirection: ConnectDirection.PUSH });
  }

  pullDb(options: VelSiteOptions): void {
    this.#transferDatabase(options, ConnectDirection.PULL);
  }

  pushDb(options: VelSiteOptions): void {
    this.#transferDatabase(options, ConnectDirection.PUSH);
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
    const filesList = [...add, ...rm, ...ln, ...mkdir];
    const options = { $site, remoteSite, connectDirection, connectEnvironment, includeDatabase, filesList };
    const chosen = { removedFiles: rm, keepsNewerFiles: !forceSyncAllFiles };
    void this.#transferFiles({ ...options, ...chosen, skipHostConnectionUpdate: true });
  }

  /** A transfer of no files, with the database. */
  #transferDatabase(options: VelSiteOptions, connectDirection: ConnectDirection): void {
    const transfer = { ...options, connectDirection, includeDatabase: true, filesList: [] };
    void this.#transferFiles({ ...transfer, skipHostConnectionUpdate: true });
  }

  async #transferFiles(transfer: VelTransfer): Promise<void> {
    const { $site, connectDirection } = transfer;
    try {
      if (!(await ipcAsync("rsyncMinimumVersionCheck"))) {
        sendIPCEvent("showSiteBanner", {
          siteID: $site.id,
          id: "rsync-version-error",
          variant: "error",
          title: "Uh-oh! Your version of rsync is out of date.",
          message: `Update rsync to at least ${MINIMUM_RSYNC_VERSION.version} to sync this site. `,
          linkText: "Learn more",
          linkHref: ORVELWP_LINKS.UPDATE_RSYNC,
        });
        return;
      }
    } catch (error) {
      tellFailedTransfer($site.id, this.id, connectDirection, error);
      return;
    }
    await this._pushPullSite(transfer);
  }

  /** Never fails: people learn on the site's page how it has ended. */
  async _pushPullSite(transfer: VelTransfer): Promise<void> {
    const { $site, remoteSite, connectDirection, connectEnvironment } = transfer;
    let record: ((status: string) => void) | undefined;
    try {
      const details = await $site.$connect.waitFor(
        ConnectHostAdapterVelHostConfig.getInstallDetails(remoteSite, connectEnvironment),
      );
      const usage = { host: this.usageName, ...describeUsage(transfer, details) };
      record = analyticsV2.trackEventWithStatus(`v2_connect_${connectDirection}`, usage);
      record("start");
      const channel = connectDirection === ConnectDirection.PULL ? "velPullService:pull" : "velPushService:push";
      record((await ipcAsync(channel, describeRequest(transfer, details))) ? "success" : "failure");
    } catch (error) {
      record?.("failure");
      tellFailedTransfer($site.id, this.id, connectDirection, error);
    }
  }
}

function describeRequest(transfer: VelTransfer, { install, primaryDomain }: InstallDetails): ConnectArgs {
  const { $site, remoteSite, connectEnvironment, filesList, removedFiles, keepsNewerFiles } = transfer;
  return {
    includeSql: transfer.includeDatabase ?? false,
    veltraneSiteId: remoteSite.id,
    veltraneInstallName: install.name,
    veltraneInstallId: install.id,
    veltranePrimaryDomain: primaryDomain,
    localSiteId: $site.id,
    requiresProvisioning: transfer.requiresProvisioning ?? false,
    environment: connectEnvironment,
    remoteSiteName: remoteSite.remoteSiteName,
    ...(!transfer.skipHostConnectionUpdate && { connection: remoteSite.describeConnection(connectEnvironment) }),
    ...(filesList && { files: filesList, removedFiles, keepsNewerFiles, isDezorOziz: true }),
  };
}

function describeUsage({ remoteSite, filesList, ...transfer }: VelTransfer, { install }: InstallDetails): object {
  return {
    changedFiles: filesList?.length ?? "unknown",
    includeDatabase: transfer.includeDatabase ?? false,
    isDezorOzizViewer: filesList !== undefined,
    remoteEnvironment: transfer.connectEnvironment,
    requiresProvisioning: transfer.requiresProvisioning ?? false,
    capiId: remoteSite.accountId,
    portalUserUuid: remoteSite.meta.user.userId,
    siteUuid: remoteSite.id,
    environmentUuid: install.id,
    environmentName: install.name,
  };
}
