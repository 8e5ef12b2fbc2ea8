import type { ComponentType } from "react";
import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import type { HostId } from "../../../shared/constants/siteRecords.ts";
import type { SyncInstructions } from "../../../shared/types/ConnectManifest.ts";
import type { HostConnection, SiteJSON } from "../../../shared/types/SiteJSON.ts";
import type { IconProps } from "../../_components/Icon.tsx";
import type { SiteStore } from "../SiteStore.ts";
import type { ConnectHostAdapterRemoteSiteEnvironment, RemoteSite } from "./ConnectHostAdapterRemoteSiteBase.ts";
import type { ConnectUserStore } from "./ConnectUsersStore.ts";

export type ConnectEnvironment = ConnectHostAdapterRemoteSiteEnvironment["value"];

export interface PushPullSiteOptions<Site = RemoteSite> {
  $site: SiteStore;
  remoteSite: Site;
  connectEnvironment: ConnectEnvironment;
  includeDatabase?: boolean;
  /** The local site doesn't remember this remote site. */
  skipHostConnectionUpdate?: boolean;
}

/** What the local site remembers if the transfer works. The drawer proposes the same choices the next time. */
export function describeConnection(
  { remoteSite, connectEnvironment, skipHostConnectionUpdate }: PushPullSiteOptions,
  choices: Required<Pick<HostConnection, "database" | "databaseOnly" | "dezorOziz">>,
): HostConnection | undefined {
  return skipHostConnectionUpdate ? undefined : { ...remoteSite.describeConnection(connectEnvironment), ...choices };
}

/**
 * What screens need of a hosting platform, so that they treat all platforms alike. For pushes and pulls, these methods only ask
 * the main process. It does all the rest, whatever becomes of the window, and tells people how they have ended.
 */
export interface ConnectHostAdapterConfig {
  readonly id: HostId;
  readonly name: string;
  /** Its name in usage events. */
  readonly usageName: string;
  readonly icon: ComponentType<IconProps>;
  readonly logo: ComponentType;
  /** A page about sites that can't be pulled. */
  readonly helpUrl?: string;
  /** The page of the signed-in user on the platform. */
  readonly profileUrl: string;
  /** Whoever is signed in to the platform. */
  readonly userId: string | undefined;
  readonly isAuthenticated: boolean | Promise<boolean>;

  checkStagingForRemoteSite(
    $site: SiteStore,
    remoteSiteId: string,
  ): Promise<{ stagingEnabled: boolean; remoteSite: RemoteSite | undefined }>;
  /** Connects and pulls into a site that has just been added, or into one that had no connection yet. */
  pullSiteNew(
    site: SiteJSON,
    remoteSite: RemoteSite,
    connectEnvironment: ConnectEnvironment,
    isExistingLocalSite: boolean,
  ): void;
  pullSite(options: PushPullSiteOptions): void;
  pushSite(options: PushPullSiteOptions): void;
  pullDb(options: PushPullSiteOptions): void;
  pushDb(options: PushPullSiteOptions): void;
  requestRemoteSite(connection: ConnectUserStore, remoteSiteId: string): Promise<RemoteSite | undefined>;
  /** In the platform's order. */
  requestRemoteSites(connection: ConnectUserStore): Promise<RemoteSite[]>;
  /** After a change on the platform, so that the next request has it. */
  forgetRemoteSites(connection: ConnectUserStore): void;
  /** Pushes or pulls the chosen files. */
  syncFromDezorOziz(
    $site: SiteStore,
    remoteSite: RemoteSite,
    connectDirection: ConnectDirection,
    includeDatabase: boolean,
    connectEnvironment: ConnectEnvironment,
    forceSyncAllFiles: boolean,
    syncInstructions: SyncInstructions,
    /** What Tarnwell has prepared for these files. */
    manifestRequestToken: string | number,
  ): void;
}
