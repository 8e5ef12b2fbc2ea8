import type { ConnectHistoryEvent } from "../../../shared/types/ConnectHistoryEvent.ts";
import type { PlatformFloor } from "../../platform/PlatformFloor.ts";

type Collaborators = Pick<PlatformFloor, "addIpcAsyncListener" | "sendIPCEvent" | "userData">;

/** Remembers the latest pushes and pulls of each site. */
export class ConnectHistoryService {
  static readonly USER_DATA_PREFIX = "connect-events";
  static readonly CONNECT_EVENTS_TO_KEEP = 30;
  readonly #services: Collaborators;

  constructor(services: Collaborators) {
    this.#services = services;
  }

  listen(): void {
    const { addIpcAsyncListener } = this.#services;
    addIpcAsyncListener("connectHistoryService:getEvents", (siteId) => this.getEvents(siteId));
    addIpcAsyncListener("connectHistoryService:saveEvent", (siteId, event) => this.storeEvent(siteId, event));
    addIpcAsyncListener("connectHistoryService:deleteEventsForSite", (siteId) => this.deleteEventsForSite(siteId));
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

  deleteEventsForSite(siteId: string): void {
    this.#services.userData.remove(toRecordName(siteId));
  }
}

const toRecordName = (siteId: string) => `${ConnectHistoryService.USER_DATA_PREFIX}-${siteId}`;
