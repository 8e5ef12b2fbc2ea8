import type { HubUser } from "../types/HubUser.ts";
import type { InstallReady } from "../types/InstallReady.ts";

/** Accounts on the hosting platforms and of Orvel Hub, with what is carried there and back. */
export interface AccountEvents {
  handleTarnwellAuth: [address: string];
  refreshTarnAPI: [];
  handleVelAuthSuccess: [];
  "capi:installReady": [install: InstallReady];
  /** Answered on the channel with `submitted` and `password`. */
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

/** What windows ask of these accounts. */
export interface AccountRequests {
  /** Gives a token that is good for some time yet, if someone is signed in. */
  "orvelHubOauth:refreshAccessTokens": () => string | null;
  "orvelHubOauth:unauthenticate": () => void;
  "orvelHubAPI:logout": () => void;
  "velPushService:push": (install: InstallReady) => void;
}
