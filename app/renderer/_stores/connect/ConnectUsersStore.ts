import { action, makeObservable, observable, observableRef } from "mobx";
import type { HostId } from "../../../shared/constants/siteRecords.ts";
import type { ConnectHostAdapterConfig } from "./ConnectHostAdapterConfig.ts";
import type { RemoteSite } from "./ConnectHostAdapterRemoteSiteBase.ts";
import type { ConnectStore } from "./ConnectStore.ts";

/** Somebody who is signed in to a hosting platform. */
export interface ConnectHostUser {
  hostId: HostId;
  userId: string;
}

/** A signed-in user's part of a hosting platform. */
export class ConnectUserStore {
  readonly user: ConnectHostUser;
  /** In the platform's order. */
  _remoteSites: readonly RemoteSite[] = [];
  isLoading = false;
  /** Whether the last list could not be had, so that nobody knows which sites there are. */
  hasFailed = false;
  readonly #connect: ConnectStore;

  constructor(user: ConnectHostUser, connect: ConnectStore) {
    this.user = user;
    this.#connect = connect;
    makeObservable(this, {
      _remoteSites: observableRef,
      isLoading: observable,
      hasFailed: observable,
      updateSites: action,
    });
  }

  /** Without `replaceAll`, sites that are not among the given ones stay. */
  updateSites(remoteSites: readonly RemoteSite[], replaceAll = true): void {
    const byId = new Map(replaceAll ? [] : this._remoteSites.map((site) => [site.id, site]));
    for (const site of remoteSites) byId.set(site.id, site);
    this._remoteSites = [...byId.values()];
  }

  getHostAdapter(): ConnectHostAdapterConfig {
    return this.#connect.$hostAdapters.getHostAdapter(this.user.hostId)!;
  }

  async isAuthenticated(): Promise<boolean> {
    return await this.getHostAdapter().isAuthenticated;
  }
}

/** The signed-in users of all hosting platforms, in the order in which they came. */
export class ConnectUsersStore {
  connectionsByUser: readonly ConnectUserStore[] = [];
  readonly #connect: ConnectStore;

  constructor(connect: ConnectStore) {
    this.#connect = connect;
    makeObservable(this, {
      connectionsByUser: observableRef,
      registerConnectionForHostUser: action,
      deregisterConnectionForHostUser: action,
    });
  }

  registerConnectionForHostUser(user: ConnectHostUser): void {
    if (this.getConnectionForHostUser(user)) return;
    this.connectionsByUser = [...this.connectionsByUser, new ConnectUserStore(user, this.#connect)];
  }

  deregisterConnectionForHostUser(user: ConnectHostUser): void {
    const connection = this.getConnectionForHostUser(user);
    this.connectionsByUser = this.connectionsByUser.filter((each) => each !== connection);
  }

  getConnectionForHostUser(user: Partial<ConnectHostUser>): ConnectUserStore | undefined {
    const id = this.getConnectionIdForHostUser(user);
    return this.connectionsByUser.find((each) => this.getConnectionIdForHostUser(each.user) === id);
  }

  getConnectionByHostId(hostId: HostId): ConnectUserStore | undefined {
    return this.connectionsByUser.find(({ user }) => user.hostId === hostId);
  }

  getConnectionIdForHostUser({ hostId, userId }: Partial<ConnectHostUser>): string {
    return `${hostId}:${userId}`;
  }
}
