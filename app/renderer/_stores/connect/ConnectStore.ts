/*
 * Builds the connect stores and ties them to the sign-in state of each platform. A reaction per
 * adapter watches its user id and adds or removes the matching connection, from which the remote
 * sites are then listed. The order of construction matters, because the parts hold references to
 * each other and to this store.
 */
import { computed, makeObservable, reaction } from "mobx";
import type { SitesStore } from "../SitesStore.ts";
import type { SiteStore } from "../SiteStore.ts";
import type { TarnwellStore } from "../TarnwellStore.ts";
import type { VelStore } from "../VelStore.ts";
import { ConnectHostAdaptersStore } from "./ConnectHostAdaptersStore.ts";
import { ConnectHostAdapterTarnwellConfig } from "./ConnectHostAdapterTarnwellConfig.tsx";
import { ConnectHostAdapterVelHostConfig } from "./ConnectHostAdapterVelHostConfig.tsx";
import { ConnectRemoteSitesStore } from "./ConnectRemoteSitesStore.ts";
import { ConnectUsersStore } from "./ConnectUsersStore.ts";

/** The hosting platforms, and a connection for everybody who is signed in there. */
export class ConnectStore {
  /**
   * Gets this store before the adapters exist. That works because a connection looks up its
   * adapter when it is used, not when it is created.
   */
  readonly $users = new ConnectUsersStore(this);
  readonly $hostAdapters: ConnectHostAdaptersStore;
  readonly $remoteSites = new ConnectRemoteSitesStore(this.$users);
  readonly #sites: SitesStore;

  constructor($tarnwell: TarnwellStore, $vel: VelStore, $sites: SitesStore) {
    this.#sites = $sites;
    makeObservable(this, { localSitesByRemoteSiteId: computed });
    const adapters = [
      new ConnectHostAdapterTarnwellConfig($tarnwell, this),
      new ConnectHostAdapterVelHostConfig($vel, this),
    ];
    // Set before the reactions below, which can create connections at once.
    this.$hostAdapters = new ConnectHostAdaptersStore(adapters);
    for (const adapter of adapters) {
      const { id: hostId } = adapter;
      reaction(
        () => adapter.userId,
        (userId, earlierUserId) => {
          // When the id changes from "7" to "8", the connection of "7" goes, with its sites,
          // before that of "8" comes. Signing out does the first step alone, and the first run for
          // a signed-in user the second.
          if (earlierUserId) this.$users.deregisterConnectionForHostUser({ hostId, userId: earlierUserId });
          if (userId) this.$users.registerConnectionForHostUser({ hostId, userId });
        },
        { fireImmediately: true },
      );
    }
    $sites.setConnectStore(this);
  }

  /** If several sites are connected to a remote site, the first one counts. */
  get localSitesByRemoteSiteId(): ReadonlyMap<string | undefined, SiteStore> {
    // A map keeps the last value for a key, so the list is reversed to let the first site win.
    // Sites without a remote id share the key undefined.
    return new Map(this.#sites.sites.toReversed().map((site) => [site.siteDataRemoteSiteId, site]));
  }
}
