import { setTimeout as delay } from "node:timers/promises";
import { describeReason } from "../../../node/describeReason.ts";
import { isWebAddress } from "../../../shared/helpers/isWebAddress.ts";
import { getInitialsFromWords } from "../../../shared/helpers/shortTexts.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { HubUser } from "../../../shared/types/HubUser.ts";
import type { TunnelRequest } from "../../../shared/types/LiveLink.ts";
import { fetchWithTimeout } from "../../platform/http/fetchWithRetry.ts";
import type { AccountsFloor } from "../AccountsFloor.ts";

type Collaborators = Pick<
  AccountsFloor,
  "addIpcAsyncListener" | "desktopShell" | "orvelHubClient" | "orvelHubOAuth" | "orvelLogger" | "sendIPCEvent"
>;

/** Guard the public address of a live link. */
interface Credentials {
  username: string;
  password: string;
}

/** What a live link should be like. */
export interface TunnelRequestInput {
  generated: boolean;
  name: string;
  auth: { type: "basic"; credentials: Credentials };
}

const pictureTimeoutMs = 10_000;
const longestLogoutMs = 2000;

/** What Orvel Hub does for the signed-in user: it knows their profile, and gives them addresses for live links. */
export class OrvelHubApiService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  #logouts = 0;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "OrvelHubApiService" });
  }

  listen(): void {
    const { addIpcAsyncListener, desktopShell } = this.#services;
    desktopShell.messages.on("orvelHubAPI:getMe", () => void this.me());
    addIpcAsyncListener("orvelHubAPI:logout", () => this.logout());
  }

  /** Reads the user's profile and tells everyone. Returns the failure if there is one. */
  async me(): Promise<HubUser | Error> {
    const { orvelHubClient, sendIPCEvent } = this.#services;
    const earlierLogouts = this.#logouts;
    try {
      const { me } = await orvelHubClient.request<{ me: Omit<HubUser, "initials"> }>(
        `query { me { ...commonUserFields } }
         fragment commonUserFields on User { id firstname lastname name email photo_url }`,
      );
      const initials = getInitialsFromWords([me.firstname, me.lastname].map((name) => name ?? ""));
      const user = { ...me, initials, photo_url: await this.#findPhoto(me.photo_url) };
      // Pictures may take long. Who has signed out meanwhile would seem to be signed in again.
      if (this.#logouts === earlierLogouts) sendIPCEvent("orvelHubAPI:getUserSucces", user);
      return user;
    } catch (error) {
      this.#logger.warn("The profile could not be read.", { error });
      const message = describeReason(error);
      sendIPCEvent("orvelHubAPI:getUserFailed", { message });
      return new Error(message, { cause: error });
    }
  }

  /**
   * Ends the user's tokens at the hub, if it can be reached. This computer forgets them afterwards, so a hub that is silent
   * must not hold that up: whoever signs out may quit right away.
   */
  async logout(): Promise<void> {
    this.#logouts++;
    const request = this.#services.orvelHubClient
      .request("mutation { logout }")
      .catch((error: unknown) => this.#logger.warn("The hub did not end the sign-in.", { error }));
    await Promise.race([request, delay(longestLogoutMs, undefined, { ref: false })]);
  }

  /** Without an input, the hub chooses name and password. */
  async createTunnelRequest(requestInput?: TunnelRequestInput): Promise<TunnelRequest> {
    const { createTunnelRequest } = await this.#services.orvelHubClient.request<{ createTunnelRequest: TunnelRequest }>(
      `mutation createTunnelRequest($requestInput: createTunnelRequestInput) {
         createTunnelRequest(input: $requestInput) { cluster_url uuid subdomain { name } auth }
       }`,
      { requestInput },
    );
    return createTunnelRequest;
  }

  async getAvailableSubdomain() {
    const { availableSubdomain } = await this.#services.orvelHubClient.request<{
      availableSubdomain: { name: string; auth: { credentials: Credentials } };
    }>("query { availableSubdomain { name auth { credentials { username password } } } }");
    const { username, password } = availableSubdomain.auth.credentials;
    return { subdomain: availableSubdomain.name, basicAuthUsername: username, basicAuthPassword: password };
  }

  /** Returns null if the user has no picture of their own. Then windows show the initials. */
  async #findPhoto(address: string | null): Promise<string | null> {
    if (!isWebAddress(address) || address === this.#services.orvelHubOAuth.urls.DEFAULT_PHOTO_URL) return null;
    try {
      // Otherwise the avatar service would answer with a stock picture.
      const { status, body } = await fetchWithTimeout(address.replace("&d=mp", "&d=404"), {}, pictureTimeoutMs);
      await body?.cancel();
      return status === 404 ? null : address;
    } catch {
      // Windows can't show it either.
      return null;
    }
  }
}
