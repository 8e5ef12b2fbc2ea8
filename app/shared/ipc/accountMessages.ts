import type { DropboxAccount, GoogleDriveAccount } from "../types/CloudStorageAccount.ts";
import type { HubUser } from "../types/HubUser.ts";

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
  /** These four reach every window. An account that signs in again is added again, with the same id. */
  "dropbox:accountAdded": [account: DropboxAccount];
  "dropbox:accountRemoved": [accountId: string];
  "googleDrive:accountAdded": [account: GoogleDriveAccount];
  "googleDrive:accountRemoved": [accountId: string];
}

/** Requests from windows about these accounts. */
export interface AccountRequests {
  /** Returns a token that is valid for some more time, or null if nobody is signed in. */
  "orvelHubOauth:refreshAccessTokens": () => string | null;
  "orvelHubOauth:unauthenticate": () => void;
  "orvelHubAPI:logout": () => void;
  /**
   * Lets the user sign in in the browser, which can take minutes. If that fails, the main process has shown the reason in a
   * toast before the request fails.
   */
  "dropbox:authenticate": () => DropboxAccount;
  "dropbox:disconnectAccount": (accountId: string) => void;
  "dropbox:disconnectAll": () => void;
  "dropbox:getAccounts": () => DropboxAccount[];
  /** As for Dropbox. */
  "googleDrive:authenticate": () => GoogleDriveAccount;
  "googleDrive:disconnectAccount": (accountId: string) => void;
  "googleDrive:disconnectAll": () => void;
  "googleDrive:getAccounts": () => GoogleDriveAccount[];
}
