import type { OAuthTokens } from "../../main/platform/signIn/OAuthClient.ts";
import type { ProfileType } from "../constants/profileTypes.ts";
import type { DropboxAccount, GoogleDriveAccount } from "../types/CloudStorageAccount.ts";
import type { HubUser } from "../types/HubUser.ts";
import type { TarnwellSite, TarnwellUser, TarnwellWordPressVersion } from "../types/TarnwellRecords.ts";

/** What is kept of each account, so that windows can show it before its service has answered. */
export interface CachedProfiles extends Record<ProfileType, unknown> {
  /** At Tarnwell. */
  user: TarnwellUser;
  /** One at most. */
  hub: HubUser[];
}

/** Events about accounts on the hosting platforms, on Orvel Hub and at storage providers. */
export interface AccountEvents {
  /** A link with the credentials for Tarnwell was opened, maybe by somebody else's page. */
  handleTarnwellAuth: [address: string];
  /** Somebody has signed in to Tarnwell, or nobody is signed in there any more. */
  refreshTarnAPI: [];
  /** Signs out of Tarnwell. The next event answers, and then `refreshTarnAPI`. */
  "tarnwellAPI:flushCredentials": [];
  flushedTarnApiCredentials: [];
  handleVelAuthSuccess: [];
  /** Lets the user sign in in the browser. If that fails, the main process shows the reason in a toast. */
  "orvelHubOauth:authenticate": [];
  /** Somebody has signed in, maybe with another account than before. */
  "orvelHubOauth:success": [];
  /** The hub has ended the sign-in. Its tokens are gone, and a toast has told the user. */
  "orvelHubOauth:signedOut": [];
  updatedHubTokens: [tokens: OAuthTokens];
  /** Reads the profile. One of the next two events answers. */
  "orvelHubAPI:getMe": [];
  "orvelHubAPI:getUserSucces": [user: HubUser];
  /** The profile can't be read now. This says nothing about the sign-in: `orvelHubOauth:signedOut` does. */
  "orvelHubAPI:getUserFailed": [failure: { message: string }];
  /** Replaces what is kept. */
  "workspaceCacheService:saveProfiles": [profiles: unknown, type: ProfileType];
  /** Fetches the user's picture, so that `WorkspaceCacheService:getAvatar` has it some time later. */
  "WorkspaceCacheService:saveAvatar": [userName: string, address: string | null];
  /** These four reach every window. An account that signs in again is added again, with the same id. */
  "dropbox:accountAdded": [account: DropboxAccount];
  "dropbox:accountRemoved": [accountId: string];
  "googleDrive:accountAdded": [account: GoogleDriveAccount];
  "googleDrive:accountRemoved": [accountId: string];
}

/** Requests from windows about these accounts. */
export interface AccountRequests {
  /**
   * Returns a token that is valid for some more time, or null if nobody is signed in. Fails with the reason if none can be
   * had now, for example without network: then the user is still signed in.
   */
  "orvelHubOauth:refreshAccessTokens": () => string | undefined;
  /** Forgets the tokens. */
  "orvelHubOauth:unauthenticate": () => void;
  /** Ends the tokens at the hub, if it can be reached. Never fails. */
  "orvelHubAPI:logout": () => void;
  "workspaceCacheService:flushHubCredentials": () => void;
  /** Whether somebody is signed in to Tarnwell. */
  "tarnwellAPI:getAuthStatus": () => boolean;
  "tarnwellAPI:listSites": () => TarnwellSite[];
  "tarnwellAPI:getRemoteSite": (siteId: number | string) => TarnwellSite;
  /** If the platform refuses the credentials, they are gone before this fails, and a toast has told the user. */
  "tarnwellAPI:me": () => TarnwellUser;
  "tarnwellAPI:listWPVersions": () => TarnwellWordPressVersion[];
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
