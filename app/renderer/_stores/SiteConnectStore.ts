import { makeObservable, observableRef, onBecomeObserved, runInAction } from "mobx";
import { ipcEvents } from "../../shared/ipc/ipcEvents.ts";
import type { ConnectHistoryEvent } from "../../shared/types/ConnectHistoryEvent.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import type { ConnectHostAdapterConfig } from "./connect/ConnectHostAdapterConfig.ts";
import type { RemoteSite } from "./connect/ConnectHostAdapterRemoteSiteBase.ts";
import type { ConnectUserStore } from "./connect/ConnectUsersStore.ts";
import type { SiteStore } from "./SiteStore.ts";
import type { SitesStore } from "./SitesStore.ts";

type ConnectedSite = Pick<SiteStore, "id" | "siteDataHostId" | "siteDataHostUser" | "siteDataRemoteSiteId">;

/** A site's connection to a hosting platform, and what was pushed and pulled there. */
export class SiteConnectStore {
  /** The newest comes first. */
  connectHistoryEvents: readonly ConnectHistoryEvent[] = [];
  readonly #site: ConnectedSite;
  readonly #sites: Pick<SitesStore, "$connect">;
  #stopListening: (() => void) | undefined;

  constructor(site: ConnectedSite, sites: Pick<SitesStore, "$connect">) {
    this.#site = site;
    this.#sites = sites;
    makeObservable(this, { connectHistoryEvents: observableRef });
    // Most sites are never shown with their history. With hundreds of them, asking for all would delay the window.
    onBecomeObserved(this, "connectHistoryEvents", () => {
      if (this.#stopListening) return;
      this.#stopListening = onIPCEvent(ipcEvents.CONNECT_HISTORY.NEW_EVENT_ADDED, () => this.#load());
      this.#load();
    });
  }

  /** Missing unless the user whom the site is connected with is signed in. */
  get $user(): ConnectUserStore | undefined {
    const user = this.#site.siteDataHostUser;
    return user && this.#sites.$connect?.$users.getConnectionForHostUser(user);
  }

  get hostAdapter(): ConnectHostAdapterConfig | undefined {
    const hostId = this.#site.siteDataHostId;
    return hostId && this.#sites.$connect?.$hostAdapters.getHostAdapter(hostId);
  }

  /** Missing until the user's remote sites are listed. */
  get remoteSite(): RemoteSite | undefined {
    return this.$user?._remoteSites.find(({ id }) => id === this.#site.siteDataRemoteSiteId);
  }

  async loadConnectHistoryEvents(): Promise<void> {
    const events = await ipcAsync(ipcEvents.CONNECT_HISTORY.GET_EVENTS, this.#site.id);
    runInAction(() => (this.connectHistoryEvents = events));
  }

  /** Call this when the site is gone. */
  stopListening(): void {
    this.#stopListening?.();
  }

  #load(): void {
    this.loadConnectHistoryEvents().catch(reportError);
  }
}
