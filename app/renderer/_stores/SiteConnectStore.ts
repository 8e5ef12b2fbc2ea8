import { makeObservable, observableRef, onBecomeObserved, runInAction } from "mobx";
import { ipcEvents } from "../../shared/ipc/ipcEvents.ts";
import type { ConnectHistoryEvent } from "../../shared/types/ConnectHistoryEvent.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import type { SiteStore } from "./SiteStore.ts";

/** What was pushed to and pulled from a site's hosting platform. */
export class SiteConnectStore {
  /** The newest comes first. */
  connectHistoryEvents: readonly ConnectHistoryEvent[] = [];
  readonly #site: Pick<SiteStore, "id">;
  #stopListening: (() => void) | undefined;

  constructor(site: Pick<SiteStore, "id">) {
    this.#site = site;
    makeObservable(this, { connectHistoryEvents: observableRef });
    // Most sites are never shown with their history. With hundreds of them, asking for all would delay the window.
    onBecomeObserved(this, "connectHistoryEvents", () => {
      if (this.#stopListening) return;
      this.#stopListening = onIPCEvent(ipcEvents.CONNECT_HISTORY.NEW_EVENT_ADDED, () => this.#load());
      this.#load();
    });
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
