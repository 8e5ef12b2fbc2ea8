import type { ConnectArgs } from "../types/ConnectArgs.ts";
import type { ConnectHistoryEvent } from "../types/ConnectHistoryEvent.ts";

/** Events about pushes and pulls. */
export interface ConnectEvents {
  /** The history of some site has a new entry. */
  "connectHistoryService:newEventAdded": [];
}

/** Requests from windows to push and pull sites, and about what was pushed and pulled before. */
export interface ConnectRequests {
  /** The newest comes first. */
  "connectHistoryService:getEvents": (siteId: string) => ConnectHistoryEvent[];
  /** For pushes and pulls that have succeeded. */
  "connectHistoryService:saveEvent": (siteId: string, event: ConnectHistoryEvent) => void;
  "connectHistoryService:deleteEventsForSite": (siteId: string) => void;
  /** Whether `rsync` can transfer chosen files. Fails if there is none. */
  rsyncMinimumVersionCheck: () => boolean;
  /** Both answer when all has ended, with whether it has worked. By then people have been told. */
  "velPullService:pull": (connectArgs: ConnectArgs) => boolean;
  "velPushService:push": (connectArgs: ConnectArgs) => boolean;
}
