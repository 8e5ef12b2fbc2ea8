/*
 * Loads remote sites through each user's host adapter and offers them as two sorted lists, those
 * that can be pulled and those that can't. The sites, the loading flag and the failure flag live
 * on the user's connection, so the lists here are computed from all connections and follow every
 * change. This store itself holds just the set of connections that failed, which a retry empties
 * and fills again with those that fail once more.
 */
import { action, computed, makeObservable, observableRef, runInAction } from "mobx";
import type { SiteStore } from "../SiteStore.ts";
import type { RemoteSite } from "./ConnectHostAdapterRemoteSiteBase.ts";
import type { ConnectHostUser, ConnectUsersStore, ConnectUserStore } from "./ConnectUsersStore.ts";

/**
 * A collator orders names by the rules of the language, so "a" comes before "B", which a plain
 * comparison of strings would turn round.
 */
const { compare } = new Intl.Collator();

/** Asks for one remote site. */
export class ConnectRemoteSiteStore {
  /** Without an id, asks for the one that the local site is connected to. */
  async requestRemoteSiteForConnection(
    { $connect, siteDataRemoteSiteId, name }: SiteStore,
    remoteSiteId = siteDataRemoteSiteId,
  ): Promise<RemoteSite> {
    const { hostAdapter, $user } = $connect;
    if (!hostAdapter || !$user || !remoteSiteId) throw new Error(`${name} has no connection to a remote site.`);
    const remoteSite = await hostAdapter.requestRemoteSite($user, remoteSiteId);
    if (!remoteSite) throw new Error(`${hostAdapter.name} has no site ${remoteSiteId}.`);
    // Merges the one site into the list. Replacing the list would drop the user's other sites.
    $user.updateSites([remoteSite], false);
    return remoteSite;
  }
}

/** The remote sites of all signed-in users. */
export class ConnectRemoteSitesStore {
  readonly $site = new ConnectRemoteSiteStore();
  /** Whose sites could not be listed, until somebody tries again or closes the banner about it. */
  failuresForRequests: ReadonlySet<ConnectUserStore> = new Set();
  readonly #users: ConnectUsersStore;

  constructor(users: ConnectUsersStore) {
    this.#users = users;
    makeObservable(this, {
      failuresForRequests: observableRef,
      isLoading: computed,
      remoteSitesFilteredCompatible: computed,
      remoteSitesFilteredIncompatible: computed,
      requestSitesForAllConnections: action,
      requestSitesForConnection: action,
      retryRequestSitesForConnectionFailures: action,
      clearRequestSitesForConnectionFailures: action,
    });
  }

  get isLoading(): boolean {
    return this.#users.connectionsByUser.some(({ isLoading }) => isLoading);
  }

  /** By name, like those that can't be pulled. */
  get remoteSitesFilteredCompatible(): RemoteSite[] {
    return this.#listSites((site) => site.incompats.pull.size === 0);
  }

  get remoteSitesFilteredIncompatible(): RemoteSite[] {
    return this.#listSites((site) => site.incompats.pull.size > 0);
  }

  async requestSitesForAllConnections(): Promise<RemoteSite[][]> {
    const { connectionsByUser } = this.#users;
    // The answers come one by one, and old sites must not stand between new ones.
    for (const connection of connectionsByUser) connection.updateSites([]);
    // Rejects with the first failure, but the other requests go on and still store their sites.
    return await Promise.all(connectionsByUser.map((connection) => this.requestSitesForConnection(connection)));
  }

  async requestSitesForConnection(connection: ConnectUserStore | undefined): Promise<RemoteSite[]> {
    if (!connection) return [];
    // This runs before the first await and so within the action. What follows an await is outside
    // of it, which is why later changes are wrapped in runInAction.
    connection.isLoading = true;
    try {
      const sites = await connection.getHostAdapter().requestRemoteSites(connection);
      runInAction(() => (connection.hasFailed = false));
      connection.updateSites(sites);
      return sites;
    } catch (error) {
      runInAction(() => {
        connection.hasFailed = true;
        // The set is observed by reference, so it has to be replaced: adding to the old one would
        // notify nobody.
        this.failuresForRequests = new Set([...this.failuresForRequests, connection]);
      });
      // Passed on so that callers learn of the failure, after it has been recorded for the retry.
      throw error;
    } finally {
      runInAction(() => (connection.isLoading = false));
    }
  }

  async retryRequestSitesForConnectionFailures(): Promise<RemoteSite[][]> {
    // Taken before the set is emptied, or there would be nothing left to ask for.
    const failures = [...this.failuresForRequests];
    this.clearRequestSitesForConnectionFailures();
    return await Promise.all(failures.map((connection) => this.requestSitesForConnection(connection)));
  }

  clearRequestSitesForConnectionFailures(): void {
    this.failuresForRequests = new Set();
  }

  /**
   * Undefined means that the user isn't signed in, an empty list that no sites are known. The
   * order is the connection's own, not by name.
   */
  getConnectSitesForHostUser(user: ConnectHostUser): readonly RemoteSite[] | undefined {
    return this.#users.getConnectionForHostUser(user)?._remoteSites;
  }

  #listSites(filter: (site: RemoteSite) => boolean): RemoteSite[] {
    // The sort is stable, so sites of the same name stay in the order of their connections.
    return this.#users.connectionsByUser
      .flatMap(({ _remoteSites }) => _remoteSites.filter(filter))
      .toSorted((one, other) => compare(one.remoteSiteName, other.remoteSiteName));
  }
}
