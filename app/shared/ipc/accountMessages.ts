import type { HubUser } from "../types/HubUser.ts";
import type { InstallReady } from "../types/InstallReady.ts";

/** Events about accounts on the hosting platforms and on Orvel Hub, and about pushes, pulls and backups. */
export interface AccountEvents {
  handleTarnwellAuth: [address: string];
  refreshTarnAPI: [];
  handleVelAuthSuccess: [];
  /** The answer comes on the reply channel, with `submitted` and `password`. */
  "backup:requestPassword": [
    request: { provider: string; ownerEmail?: string; loadingTitle?: string },
    replyChannel?: string | null,
  ];
  "backup:closePasswordModal": [];
  [cancelPull: `pullService.cancel.${string}`]: [];
  [cancelPush: `ConnectV2.push.${string}.cancel`]: [];
  [cancelManifest: `manifestService.${string}.cancel`]: [];
  "orvelHubOauth:authenticate": [];
  "orvelHubOauth:success": [];
  "orvelHubAPI:getMe": [];
  "orvelHubAPI:getUserSucces": [user: HubUser];
}

/** Requests from windows about these accounts. */
export interface AccountRequests {
  /** Returns a token that is valid for some more time, or null if nobody is signed in. */
  "orvelHubOauth:refreshAccessTokens": () => string | null;
  "orvelHubOauth:unauthenticate": () => void;
  "orvelHubAPI:logout": () => void;
  "velPushService:push": (install: InstallReady) => void;
}
