/*
 * Sends signed requests to Tarnwell and hands out resource objects that make use of them. A call
 * such as `listSites` creates a resource, which builds its path and comes back to `request`; that
 * signs a token, fetches, and lets `readReply` turn the answer into data or an error. The class of
 * the error matters to callers: a `RefusedError` is final, while a plain `Error` may be worth
 * another try. The stored credentials are the one source for who is signed in, and losing them is
 * announced to windows.
 */
import { getTarnwellApp } from "../../../shared/constants/tarnwellApp.ts";
import type { Logger } from "../../../shared/logging.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { TarnwellSite, TarnwellUser, TarnwellWordPressVersion } from "../../../shared/types/TarnwellRecords.ts";
import { fetchWithTimeout } from "../../platform/http/fetchWithRetry.ts";
import { focusMainWindow } from "../../platform/windows/focusMainWindow.ts";
import type { AccountsFloor } from "../AccountsFloor.ts";
import { tellSignedOut } from "../tellSignedOut.ts";
import { createRequestToken, type TarnwellCredentials } from "./createRequestToken.ts";
import { getTarnwellAddress } from "./getTarnwellAddress.ts";
import { RefusedError } from "./RefusedError.ts";
import type { ResourceId } from "./ResourceBase.ts";
import {
  ResourceOrganization,
  ResourceSite,
  ResourceStagingSite,
  ResourceUser,
  ResourceWordpress,
} from "./resources.ts";

type Collaborators = Pick<
  AccountsFloor,
  "addIpcAsyncListener" | "deepLink" | "desktopShell" | "orvelLogger" | "sendIPCEvent" | "userData"
>;

interface ApiRequest {
  /** Relative to the API's address. */
  path: string;
  method: string;
  body?: object | undefined;
  query?: Record<string, unknown> | undefined;
}

const recordName = "tarnwell-api";
const timeoutMs = 45_000;

/** What the signed-in user has on Tarnwell. */
export class TarnwellAPI {
  /** How long to wait before something is read again that the platform is working on. */
  readonly firstWaitMs: number;
  readonly #services: Collaborators;
  readonly #logger: Logger;
  /**
   * Unset until `baseUrl` is first read. If the address can't be worked out, it stays unset and
   * the next read tries again.
   */
  #baseUrl: string | undefined;

  constructor(services: Collaborators, firstWaitMs = 1000) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "TarnwellAPI" });
    this.firstWaitMs = firstWaitMs;
  }

  listen(): void {
    const { addIpcAsyncListener, deepLink, desktopShell, sendIPCEvent } = this.#services;
    desktopShell.messages.on("tarnwellAPI:flushCredentials", () => this.flushCredentials());
    addIpcAsyncListener("tarnwellAPI:getAuthStatus", () => this.authenticated);
    addIpcAsyncListener("tarnwellAPI:listSites", () => this.listSites());
    addIpcAsyncListener("tarnwellAPI:getRemoteSite", (siteId) => this.site(siteId).get());
    addIpcAsyncListener("tarnwellAPI:me", () => this.me());
    addIpcAsyncListener("tarnwellAPI:listWPVersions", () => this.listWordpressVersions());
    const receiveCredentials = (link: string) => {
      focusMainWindow(desktopShell);
      // The window knows whether the user has begun to sign in.
      sendIPCEvent("handleTarnwellAuth", link);
    };
    // Bound to the start of the link but not to its end, so a link with parameters after `foo`
    // matches too.
    const pattern = /^tarnwell-orvel:\/\/app\/view\/foo/;
    deepLink.registerRoute(
      "tarnwellAuth",
      pattern,
      receiveCredentials,
      "General Tarnwell authentication handler",
      1000,
    );
    // Removes credentials that are of no use.
    void desktopShell.app.whenReady().then(() => this.generateJWT());
  }

  /** Stays the same until the next start, so that no other host gets these credentials. */
  get baseUrl(): string {
    return (this.#baseUrl ??= getTarnwellApp(getTarnwellAddress(this.#services.userData)).apiV2);
  }

  /**
   * Tells whether a record exists, not whether it can be used. `generateJWT` finds that out.
   */
  get authenticated(): boolean {
    return Boolean(this.#services.userData.get(recordName));
  }

  /** Returns null if nobody is signed in. */
  generateJWT(): string | null {
    try {
      const credentials = this.#services.userData.get<TarnwellCredentials>(recordName);
      if (!credentials) return null;
      const { authKey, secret, clientId } = credentials;
      // If a part is missing or empty, control falls through to the flush below, just as it does
      // after an error. Having no record at all returns earlier and sends no events.
      if (authKey && secret && clientId) return createRequestToken(credentials);
    } catch (error) {
      this.#logger.error("The credentials can't be used.", { error });
    }
    this.flushCredentials();
    return null;
  }

  /** Signs out. */
  flushCredentials(): void {
    const { sendIPCEvent, userData } = this.#services;
    this.#logger.info("Flushing TarnAPI credentials.");
    // The record goes before the events are sent, so a window that asks for the status on hearing
    // them learns that nobody is signed in.
    userData.remove(recordName);
    sendIPCEvent("flushedTarnApiCredentials");
    sendIPCEvent("refreshTarnAPI");
  }

  /**
   * Without an id the result stands for all sites and can be listed. Each call returns a new
   * object, since a resource keeps its own id and metadata.
   */
  site(id?: ResourceId): ResourceSite {
    return new ResourceSite(this, id);
  }

  stagingSite(id?: ResourceId): ResourceStagingSite {
    return new ResourceStagingSite(this, id);
  }

  user(id?: ResourceId): ResourceUser {
    return new ResourceUser(this, id);
  }

  organization(id?: ResourceId): ResourceOrganization {
    return new ResourceOrganization(this, id);
  }

  listSites(query?: Record<string, unknown>): Promise<TarnwellSite[]> {
    return this.site().list(query);
  }

  listOrganizations(): Promise<Record<string, unknown>[]> {
    return this.organization().list();
  }

  /** Newest first. */
  listWordpressVersions(): Promise<TarnwellWordPressVersion[]> {
    return new ResourceWordpress(this).list({ sort_order: "desc" });
  }

  me(): Promise<TarnwellUser> {
    return this.user("me").get();
  }

  /** Returns null if the answer has no content. Fails with the platform's own message if there is one. */
  async request<Reply>({ path, method, body, query = {} }: ApiRequest): Promise<Reply | null> {
    // Made anew for each request, as a token lasts 60 seconds. This step may itself sign the user
    // out if the credentials are useless.
    const token = this.generateJWT();
    if (!token) throw new RefusedError("You are signed out of Tarnwell. Please sign in again.");
    const getKey = () => this.#services.userData.get<TarnwellCredentials>(recordName)?.authKey;
    // Noted before the fetch, to tell after a 401 whether the refused credentials are still the
    // current ones.
    const key = getKey();
    // A relative path replaces whatever follows the last slash of the base. `sites/12` on
    // `/api/v2/` gives `/api/v2/sites/12`, but on `/api/v2` it would give `/api/sites/12`.
    const url = new URL(path, this.baseUrl);
    // Values become plain strings: the list `[1, 2]` is sent as `1,2`, and undefined as the word
    // itself.
    for (const [name, value] of Object.entries(query)) url.searchParams.append(name, String(value));
    this.#logger.debug("Tarn API Request", { method, url: url.href, body });
    const headers = {
      "Content-Type": "application/json",
      "TW-Authorization": token,
      "User-Device-UUID": processContext.machineInfo?.id ?? "",
    };
    try {
      // The body is left out when there is none, because fetch rejects a GET that has one. An
      // empty object still counts and is sent as `{}`.
      const request = { method, headers, ...(body && { body: JSON.stringify(body) }) };
      const response = await fetchWithTimeout(url.href, request, timeoutMs);
      // Has to come before `readReply`, which would fail on the empty text.
      if (response.status === 204) return null;
      if (response.status === 401) {
        // Somebody may have signed out meanwhile, or in with another account.
        if (getKey() === key) {
          this.flushCredentials();
          tellSignedOut(this.#services, "Tarnwell");
        }
        throw new RefusedError("Tarnwell has ended the sign-in.");
      }
      // Without the await, a failure to read the answer would bypass the catch below and not be
      // logged.
      return await readReply<Reply>(response);
    } catch (error) {
      this.#logger.warn("Tarn API request failed.", { method, url: url.href, error });
      // The same error goes on, so that `pollFor` can still recognize a `RefusedError`.
      throw error;
    }
  }
}

async function readReply<Reply>(response: Response): Promise<Reply> {
  const { ok, status } = response;
  const reply = parseReply(await response.text());
  const { error, errors } = (reply ?? {}) as { error?: unknown; errors?: unknown };
  // `Object` makes the lookup work for any value: undefined becomes an empty object, and for
  // `"errors": "Wrong"` there is no `message`, so the string itself is the reason.
  const reason = error ?? (Object(errors) as { message?: unknown }).message ?? errors;
  if (reason || !ok) {
    const message = typeof reason === "string" ? reason : reason ? JSON.stringify(reason) : `HTTP ${status}`;
    // Decides whether a poll continues: 503 and 429 give a plain error, 404 and 422 a refusal. An
    // `error` in an answer with status 200 is a refusal too.
    const isBusy = status >= 500 || status === 429;
    throw isBusy ? new Error(message) : new RefusedError(message);
  }
  // Reached when the status is good but the text isn't JSON. As a plain error, it lets a poll read
  // again.
  if (!reply) throw new Error("The answer can't be read.");
  return reply as Reply;
}

function parseReply(text: string): object | undefined {
  try {
    // `Object` turns even `null` into an object, so undefined is left to mean text that can't be
    // parsed.
    return Object(JSON.parse(text)) as object;
  } catch {
    // A server in trouble may answer with a page.
    return undefined;
  }
}
