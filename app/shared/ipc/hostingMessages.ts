import type { OAuthTokens } from "../../main/platform/signIn/OAuthClient.ts";
import type { HostingRecord } from "../hostingApi/records.ts";
import type { InstallReady } from "../types/InstallReady.ts";
import type { HostConnection } from "../types/SiteJSON.ts";

/** Who is signed in to Veltrane. */
export interface IUserInfo {
  userId: string;
  velEmail: string;
}

/** Why the platform has not made or deleted something. */
export interface HostingRefusal {
  error: {
    /** The body of the answer. If there was no answer, its `message` tells why. */
    response: unknown;
    /** 0 if there was no answer. */
    status: number;
    statusText: string;
  };
}

/** A new install, with the local site that will be pushed to it. */
export type AwaitedInstall = HostingRecord<"Installation"> & { localSiteId: string };

/** A site that is to be created with one install, and the local site that will be pushed there. */
export interface NewInstallRequest {
  accountId: string;
  siteName: string;
  installName: string;
  environment: NonNullable<HostingRecord<"CreateInstallRequest">["environment"]>;
  localSiteId: string;
  /** Who pushes. */
  connection: HostConnection;
}

/** In place of what could not be created stands the reason. */
export interface CreatedInstall {
  newRemoteSite: HostingRecord<"Site"> | HostingRefusal;
  newRemoteInstall?: AwaitedInstall | HostingRefusal;
}

/** Events about Veltrane. */
export interface HostingEvents {
  /** The push to it begins. */
  "capi:installReady": [install: InstallReady];
  /** Somebody has signed in, maybe with another account than before. */
  "velOauth:success": [];
  /** The platform has ended the sign-in. Its tokens are gone, and a toast has told the user. */
  "velOauth:signedOut": [];
}

/** Requests from windows about what the user has on Veltrane. */
export interface HostingRequests {
  /**
   * Lets the user sign in in the browser, which can take minutes. If that fails, the main process has shown the reason in a
   * toast before the request fails.
   */
  "velOauth:authenticate": () => OAuthTokens;
  /** Signs out, also in the browser, whose page for that opens. */
  "velOauth:unauthenticate": () => void;
  /** Null if the platform could not be asked yet. */
  "capi:getUserInfo": () => IUserInfo | { error: string } | null;
  "capi:getAccounts": () => HostingRecord<"Account">[];
  "capi:getAccountList": () => HostingRecord<"Account">[];
  /** Installs that belong to no site are listed like sites with one environment. */
  "capi:getSitesList": () => HostingRecord<"Site">[];
  "capi:getInstall": (installId: string) => HostingRecord<"Installation">;
  "capi:createSite": (site: HostingRecord<"CreateSiteRequest">) => HostingRecord<"Site"> | HostingRefusal;
  "capi:deleteSite": (siteId: string) => HostingRefusal | void;
  "capi:createInstall": (
    install: HostingRecord<"CreateInstallRequest">,
  ) => HostingRecord<"Installation"> | HostingRefusal;
  /** Answers as soon as both are created or refused. The push follows by itself when the install is ready. */
  "capi:createAndPush": (request: NewInstallRequest) => CreatedInstall;
  /** For installs that were created otherwise. Answers at once, and pushes the site when the install is ready. */
  "capi:pollInstall": (install: AwaitedInstall, intervalMs: number) => void;
  "capi:purgeCache": (installId: string, type: HostingRecord<"PurgeCacheRequest">["type"]) => void;
  "capi:createSshKey": (publicKey: string) => void;
  "capi:listSshKeys": () => HostingRecord<"SshKey">[];
  /** Removes the application's key from the user's account and from this computer. */
  "capi:removeVelSSHKey": () => void;
  "capi:generateSshKey": (comment: string) => void;
  "capi:getSSHKeyFingerprint": () => string | null;
  "capi:getSSHPublicKey": () => string | null;
}
