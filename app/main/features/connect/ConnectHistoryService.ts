import type { ConnectHistoryEvent } from "../../../shared/types/ConnectHistoryEvent.ts";
import type { SiteBanner } from "../../../shared/types/SiteBanner.ts";
import type { PlatformFloor } from "../../platform/PlatformFloor.ts";
import { UnfinishedWork } from "../../sites/registry/UnfinishedWork.ts";

type Collaborators = Pick<PlatformFloor, "addIpcAsyncListener" | "desktopShell" | "sendIPCEvent" | "userData">;

const failureIds = ["pushing-error", "pulling-error"];

/** Remembers the latest pushes and pulls of each site, and how the last one has failed until people have seen it. */
export class ConnectHistoryService {
  static readonly USER_DATA_PREFIX = "connect-events";
  static readonly CONNECT_EVENTS_TO_KEEP = 30;
  readonly #services: Collaborators;
  /** By the ids of the sites. Nobody may be on the site's page when a transfer fails, or its window may be closed. */
  readonly #failures = new Map<string, SiteBanner>();
  /** What the next start remembers if the application ends now. */
  readonly #unfinished: UnfinishedWork<SiteBanner>;
  /** The sites with a note of an earlier run. */
  readonly #cutShort = new Set<string>();

  constructor(services: Collaborators) {
    this.#services = services;
    this.#unfinished = new UnfinishedWork(services, "unfinished-transfers");
  }

  listen(): void {
    const {
      addIpcAsyncListener,
      desktopShell: { messages },
    } = this.#services;
    addIpcAsyncListener("connectHistoryService:getEvents", (siteId) => this.getEvents(siteId));
    addIpcAsyncListener("connectHistoryService:saveEvent", (siteId, event) => this.storeEvent(siteId, event));
    addIpcAsyncListener("connectHistoryService:deleteEventsForSite", (siteId) => this.deleteEventsForSite(siteId));
    addIpcAsyncListener("connect:getFailure", (siteId) => this.getFailure(siteId));
    messages.on("showSiteBanner", (_event, banner: SiteBanner) => {
      if (failureIds.includes(banner.id)) this.#failures.set(banner.siteID, banner);
    });
    messages.on("clearSiteBanner", (_event, { siteID, id }: Pick<SiteBanner, "siteID" | "id">) => {
      if (this.#failures.get(siteID)?.id === id) this.#forgetFailure(siteID);
    });
    messages.on("clearConnectBanners", (_event, siteId: string) => this.#forgetFailure(siteId));
  }

  /** Has people read of the transfers that the end of an earlier run has cut short. Until they have, each start does. */
  async recover(): Promise<void> {
    for (const [siteId, failure] of Object.entries(this.#unfinished.list())) {
      this.#failures.set(siteId, failure);
      this.#cutShort.add(siteId);
    }
  }

  /** The newest comes first. */
  getEvents(siteId: string): ConnectHistoryEvent[] {
    return this.#services.userData.get<ConnectHistoryEvent[]>(toRecordName(siteId), []);
  }

  storeEvent(siteId: string, event: ConnectHistoryEvent): void {
    const { sendIPCEvent, userData } = this.#services;
    // Nothing may come in between, or one of two transfers that end together would be lost.
    const events = [event, ...this.getEvents(siteId)].slice(0, ConnectHistoryService.CONNECT_EVENTS_TO_KEEP);
    userData.set(toRecordName(siteId), events);
    sendIPCEvent("connectHistoryService:newEventAdded");
  }

  /** Of the last push or pull, if people have not seen it yet. */
  getFailure(siteId: string): SiteBanner | null {
    return this.#failures.get(siteId) ?? null;
  }

  /** Until the next call, people read this if the application ends in the middle of a transfer. */
  expectFailure(siteId: string, failure: SiteBanner | undefined): void {
    if (failure) this.#unfinished.note(siteId, failure);
    else this.#unfinished.forget(siteId);
  }

  deleteEventsForSite(siteId: string): void {
    this.#services.userData.remove(toRecordName(siteId));
    this.#forgetFailure(siteId);
    this.#forgetNote(siteId);
  }

  #forgetFailure(siteId: string): void {
    this.#failures.delete(siteId);
    // From now on, the note is about a later transfer.
    if (this.#cutShort.delete(siteId)) this.#forgetNote(siteId);
  }

  #forgetNote(siteId: string): void {
    try {
      this.#unfinished.forget(siteId);
    } catch {
      // On a full disk, which must keep nobody from deleting a site. The next start tells it again.
    }
  }
}

const toRecordName = (siteId: string) => `${ConnectHistoryService.USER_DATA_PREFIX}-${siteId}`;
