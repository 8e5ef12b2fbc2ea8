import type { LiveLinkState, TunnelRequest } from "../types/LiveLink.ts";
import type { SiteJSON } from "../types/SiteJSON.ts";

export interface LiveLinkEvents {
  /** A link or the settings of one have changed. */
  "liveLinks:refreshUIState": [];
}

export interface LiveLinkRequests {
  /** Returns the link when it is open, or null if it did not open. People have been told why. */
  "liveLinks:start": (site: Pick<SiteJSON, "id">) => LiveLinkState | null;
  /** Done when the public address leads nowhere any more. */
  "liveLinks:stop": (site: Pick<SiteJSON, "id">) => void;
  /** Returns all links that are open or were until a moment ago, by the ids of their sites. */
  "liveLinks:getProcesses": () => Record<string, LiveLinkState>;
  /** Gives the site another public address for its next link. */
  "liveLinks:regenerateURL": (siteId: string) => void;
  /** Changes what visitors of the site's next link need. */
  "liveLinks:updateAuth": (change: { siteId: string; username: string; password: string }) => void;
  "liveLinks:createTunnelRequest": (site: Pick<SiteJSON, "id">) => TunnelRequest;
}
