import type { ServerResponse } from "node:http";
import { OAuthClient, type OAuthTokens } from "../../platform/signIn/OAuthClient.ts";
import { showResultPage, showReturnPage } from "../../platform/signIn/resultPage.ts";
import { focusMainWindow } from "../../platform/windows/focusMainWindow.ts";
import type { AccountsFloor } from "../AccountsFloor.ts";
import { OAuthService } from "../OAuthService.ts";
import { getVelOAuthEndpoints } from "./getVelOAuthEndpoints.ts";

type Collaborators = Pick<
  AccountsFloor,
  | "addIpcAsyncListener"
  | "analyticsV2"
  | "browserManager"
  | "deepLink"
  | "desktopShell"
  | "orvelLogger"
  | "sendIPCEvent"
  | "userData"
>;

/** What is stored about the sign-in to Veltrane. */
export interface VelTokens {
  accessToken?: string;
  /** In milliseconds since the epoch. */
  expiration?: number;
}

/** Knows as whom the application talks to Veltrane. */
export class VelOAuthService extends OAuthService {
  readonly #services: Collaborators;

  constructor(services: Collaborators) {
    super(services, {
      service: "Veltrane",
      channel: "velOauth",
      recordName: "velOAuth",
      ports: [49_054, 49_055, 49_056, 49_057],
      noPortMessage: "Could not get port for Vel OAuth flow",
      marginSeconds: 120,
      needed: ["idToken", "accessToken", "refreshToken", "expiration"],
    });
    this.#services = services;
  }

  listen(): void {
    const { addIpcAsyncListener, deepLink, desktopShell, sendIPCEvent } = this.#services;
    addIpcAsyncListener("velOauth:authenticate", () => this.authenticate());
    addIpcAsyncListener("velOauth:unauthenticate", () => this.signOut());
    const returnFromSignIn = () => {
      sendIPCEvent("handleVelAuthSuccess");
      focusMainWindow(desktopShell);
    };
    deepLink.registerRoute(
      "velOAuthSuccess",
      /velOAuthSuccess=true/,
      returnFromSignIn,
      "Handle Vel OAuth success callback",
    );
    deepLink.registerRoute(
      "velOAuthLogout",
      /velOAuthLogout=true/,
      () => focusMainWindow(desktopShell),
      "Handle Vel OAuth logout callback",
    );
  }

  override async authenticate(): Promise<OAuthTokens> {
    const track = this.#services.analyticsV2.trackEventWithStatus("v2_connect_host_authed", { host: "VEL" });
    track("start");
    try {
      return await super.authenticate();
    } catch (error) {
      track("failure");
      throw error;
    }
  }

  /** Signs out in the browser too. Otherwise the next sign-in there would ask for no password. */
  signOut(): void {
    const { browserManager, userData } = this.#services;
    const { idToken } = this.readTokens() ?? {};
    this.clearTokens();
    if (!idToken) return;
    const { LOGOUT_URL } = getVelOAuthEndpoints(userData);
    const returnLink = "tarnwell-orvel://?velOAuthLogout=true";
    void browserManager.openInBrowser(`${LOGOUT_URL}?id_token_hint=${idToken}&post_logout_redirect_uri=${returnLink}`);
  }

  protected override createClient(): OAuthClient {
    const { AUTHORIZATION_URL, TOKEN_URL } = getVelOAuthEndpoints(this.#services.userData);
    return new OAuthClient({
      authorizationUrl: AUTHORIZATION_URL,
      tokenUrl: TOKEN_URL,
      clientId: "Hx4tWq9mPz2vLk7sRb3n",
      scopes: [
        "openid",
        "profile",
        "email",
        "phone",
        "offline_access",
        "urn:veltrane:installs:rw",
        "urn:veltrane:accounts:rw",
      ],
      userAgent: "OrvelWP/1.0",
    });
  }

  protected override answerBrowser(response: ServerResponse, failure?: unknown): void {
    if (failure) showResultPage(response, "Veltrane", failure);
    else showReturnPage(response, "Veltrane", "tarnwell-orvel://?velOAuthSuccess=true");
  }
}
