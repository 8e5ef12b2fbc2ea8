import type { ReactNode } from "react";
import type { HostConnection } from "../../../shared/types/SiteJSON.ts";
import { ConnectHostAdapterRemoteSiteIncompats } from "./connectIncompatibilities.ts";
import type { SiteStore } from "../SiteStore.ts";
import type { ConnectHostAdapterConfig } from "./ConnectHostAdapterConfig.ts";
import type { ConnectStore } from "./ConnectStore.ts";
import type { ConnectHostUser } from "./ConnectUsersStore.ts";

/** An environment of a remote site, as the selects of the drawer and the Connect page show it. */
export interface ConnectHostAdapterRemoteSiteEnvironment {
  value: "production" | "staging" | "development";
  label: string;
  /** The remote site doesn't have it. `secondaryText` leads to where people can get it. */
  disabled?: boolean;
  isDefault?: boolean;
  icon?: ReactNode;
  secondaryText?: ReactNode;
}

/** A site on a hosting platform. It looks the same to screens whichever platform it is on. */
export abstract class ConnectHostAdapterRemoteSiteBase<Record = unknown> {
  readonly meta: { readonly user: ConnectHostUser; readonly remoteSite: Record };
  readonly #connect: ConnectStore;

  constructor(remoteSite: Record, user: ConnectHostUser, connect: ConnectStore) {
    this.meta = { remoteSite, user: { ...user } };
    this.#connect = connect;
  }

  abstract readonly id: string;
  abstract readonly remoteSiteName: string;
  /** `active`, or what the platform is doing with it. */
  abstract readonly status: string;
  /** In display order. */
  abstract readonly environments: ConnectHostAdapterRemoteSiteEnvironment[];
  abstract readonly siteUrl: string;
  /** Its page on the platform's dashboard. */
  abstract readonly siteHostDashboardUrl: string;
  /** An address, or the name of a picture that `SitePicture` has. */
  abstract readonly imgSrc: string;
  abstract readonly accountId: string | undefined;

  get remoteSite(): Record {
    return this.meta.remoteSite;
  }

  get $hostAdapter(): ConnectHostAdapterConfig {
    return this.#connect.$hostAdapters.getHostAdapter(this.meta.user.hostId)!;
  }

  get hostName(): string {
    return this.$hostAdapter.name;
  }

  /** The local site that is connected to it. */
  get $localSite(): SiteStore | undefined {
    return this.#connect.localSitesByRemoteSiteId.get(this.id);
  }

  /** What the platform is doing with the site before it can be pulled. */
  get connectPullStatus(): string | undefined {
    return undefined;
  }

  get incompats(): ConnectHostAdapterRemoteSiteIncompats {
    return new ConnectHostAdapterRemoteSiteIncompats();
  }

  /** The site is listed among the others all the same. */
  get incompatWarnings(): ConnectHostAdapterRemoteSiteIncompats {
    return new ConnectHostAdapterRemoteSiteIncompats();
  }

  /** What a local site stores that is connected with this one. */
  describeConnection(environment: ConnectHostAdapterRemoteSiteEnvironment["value"]): HostConnection {
    return { ...this.meta.user, accountId: this.accountId, remoteSiteId: this.id, remoteSiteEnv: environment };
  }
}

export type RemoteSite = ConnectHostAdapterRemoteSiteBase;
