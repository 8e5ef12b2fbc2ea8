import type { ServerResponse } from "node:http";
import { getHubUrls } from "../../../shared/constants/hub.ts";
import { isOrvelBeta } from "../../../shared/helpers/buildChannel.ts";
import { processContext } from "../../../shared/processContext.ts";
import { OAuthClient, type OAuthTokens } from "../../platform/signIn/OAuthClient.ts";
import { OAuthError } from "../../platform/signIn/OAuthError.ts";
import { focusMainWindow } from "../../platform/windows/focusMainWindow.ts";
import type { AccountsFloor } from "../AccountsFloor.ts";
import { OAuthService } from "../OAuthService.ts";
import { getHubAddress } from "./getHubAddress.ts";

type Collaborators = Pick<
  AccountsFloor,
  | "addIpcAsyncListener"
  | "browserManager"
  | "deepLink"
  | "desktopShell"
  | "orvelHubAPI"
  | "orvelLogger"
  | "sendIPCEvent"
  | "userData"
>;

const portCount = 25;

/** Signs the user in to Orvel Hub, where they have the application's own account. */
export class OrvelHubOAuthService extends OAuthService {
  readonly #services: Collaborators;
  #urls: ReturnType<typeof getHubUrls> | undefined;

  constructor(services: Collaborators) {
    const firstPort = isOrvelBeta() ? 49_028 : 49_002;
    super(services, {
      service: "Orvel Hub",
      channel: "orvelHubOauth",
      recordName: "hub-api",
      ports: Array.from({ length: portCount }, (_, index) => firstPort + index),
      noPortMessage: "Could not get port for Orvel OAuth flow",
      marginSeconds: 2.5,
      needed: ["accessToken", "refreshToken", "expiration"],
    });
    this.#services = services;
  }

  listen(): void {
    const { addIpcAsyncListener, deepLink, desktopShell } = this.#services;
    // The user has been told why a sign-in has failed.
    const beginSignIn = () => void this.authenticate().catch(() => undefined);
    desktopShell.messages.on("orvelHubOauth:authenticate", beginSignIn);
    addIpcAsyncListener("orvelHubOauth:unauthenticate", () => this.clearTokens());
    addIpcAsyncListener("orvelHubOauth:refreshAccessTokens", () => this.getAccessToken());
    const kickOff = async () => {
      // Not before this moment, since that service needs this one.
      const user = await this.#services.orvelHubAPI.me();
      if (user instanceof Error) beginSignIn();
      else focusMainWindow(desktopShell);
    };
    deepLink.registerRoute("hubAuthKickoff", /kickOffHubAuth=true/, kickOff, "Kickoff Hub authentication flow");
  }

  /** The addresses stay the same until the next start, so that no other hub gets the tokens of this one. */
  get urls(): ReturnType<typeof getHubUrls> {
    return (this.#urls ??= getHubUrls(getHubAddress(this.#services.userData)));
  }

  override async authenticate(): Promise<OAuthTokens> {
    const tokens = await super.authenticate();
    focusMainWindow(this.#services.desktopShell);
    return tokens;
  }

  protected override createClient(): OAuthClient {
    const { tarnwellEmail } = processContext.userInfo ?? {};
    return new OAuthClient({
      authorizationUrl: this.urls.AUTHORIZATION_URL,
      tokenUrl: this.urls.TOKEN_URL,
      clientId: isOrvelBeta() ? "orvel-beta" : "orvel",
      // Most people have the same address there.
      ...(tarnwellEmail && { parameters: { default_login: tarnwellEmail } }),
      userAgent: "OrvelWP/1.0",
    });
  }

  protected override answerBrowser(response: ServerResponse, failure?: unknown): void {
    response.writeHead(303, { location: this.#getResultPage(failure) }).end();
  }

  protected override onTokens(tokens: OAuthTokens): void {
    this.#services.sendIPCEvent("updatedHubTokens", tokens);
  }

  #getResultPage(failure: unknown): string {
    if (!failure) return this.urls.AUTHORIZATION_SUCCESS_URL;
    if (failure instanceof OAuthError && failure.code === "access_denied") return this.urls.AUTHORIZATION_CANCELED_URL;
    const { message } = failure as Error;
    return this.urls.AUTHORIZATION_ERRORED_URL + (message && `?${new URLSearchParams({ message })}`);
  }
}
