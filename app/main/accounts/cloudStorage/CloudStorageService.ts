import { setTimeout as delay } from "node:timers/promises";
import type { StorageProvider } from "../../../shared/constants/backup.ts";
import { readText } from "../../../shared/helpers/readText.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { CloudStorageAccount } from "../../../shared/types/CloudStorageAccount.ts";
import { writeSecrets } from "../../platform/app/writeSecrets.ts";
import { fetchWithRetry } from "../../platform/http/fetchWithRetry.ts";
import type { OAuthClient, OAuthTokens } from "../../platform/signIn/OAuthClient.ts";
import { TokenNotFoundError } from "../../platform/signIn/OAuthTokenManager.ts";
import { showResultPage } from "../../platform/signIn/resultPage.ts";
import { signIn } from "../../platform/signIn/signIn.ts";
import { focusMainWindow } from "../../platform/windows/focusMainWindow.ts";
import type { AccountsFloor } from "../AccountsFloor.ts";
import { describeFailure } from "./describeFailure.ts";
import { StorageTokens } from "./StorageTokens.ts";

export type Collaborators = Pick<
  AccountsFloor,
  "addIpcAsyncListener" | "analyticsV2" | "desktopShell" | "orvelLogger" | "sendIPCEvent" | "userData"
>;

/** What differs between the providers. */
interface Provider {
  slug: StorageProvider;
  /** As people know it. */
  name: string;
  client: OAuthClient;
  /** Where it tells whose token this is. */
  userInfo: { url: string; method: "GET" | "POST" };
  parseUserInfo: (reply: Record<string, unknown>) => Record<keyof CloudStorageAccount, unknown>;
}

export interface Patience {
  /** How long the user may take to sign in. */
  signInMs: number;
  /** How long the system may take to open the browser. */
  browserMs: number;
}

const usualPatience: Patience = { signInMs: 5 * 60_000, browserMs: 10_000 };

/** The providers know these ports, and send browsers to no others. */
const ports = [49152, 51234, 53891, 56789, 59412];

/**
 * The user's connected accounts at one provider. They stay connected until the user disconnects them. If the provider has
 * ended the access meanwhile, the user has to sign in again.
 */
export abstract class CloudStorageService {
  readonly slug: StorageProvider;
  readonly #services: Collaborators;
  readonly #provider: Provider;
  readonly #patience: Patience;
  readonly #logger: Logger;
  readonly #tokens: StorageTokens;
  readonly #end = new AbortController();

  constructor(services: Collaborators, provider: Provider, patience = usualPatience) {
    const { slug, client } = provider;
    this.slug = slug;
    this.#services = services;
    this.#provider = provider;
    this.#patience = patience;
    this.#logger = services.orvelLogger.child({ thread: "main", class: this.constructor.name });
    const { userData } = services;
    this.#tokens = new StorageTokens({ userData, recordName: `${slug}Tokens`, client, logger: this.#logger });
  }

  listen(): void {
    const { addIpcAsyncListener } = this.#services;
    addIpcAsyncListener(`${this.slug}:authenticate`, () => this.authenticate());
    addIpcAsyncListener(`${this.slug}:disconnectAccount`, (accountId) => this.disconnectAccount(accountId));
    addIpcAsyncListener(`${this.slug}:disconnectAll`, () => this.disconnectAll());
    addIpcAsyncListener(`${this.slug}:getAccounts`, () => this.getAccounts());
  }

  onDestroy(): void {
    this.#end.abort();
  }

  getAccounts(): CloudStorageAccount[] {
    const accounts = this.#services.userData.get<unknown>(`${this.slug}Accounts`, []);
    return Array.isArray(accounts) ? (accounts as CloudStorageAccount[]) : [];
  }

  getAccount(accountId: string): CloudStorageAccount | undefined {
    return this.getAccounts().find(({ id }) => id === accountId);
  }

  getClientId(): string {
    return this.#provider.client.clientId;
  }

  /**
   * Returns a token that is valid for some minutes more, or as long as the caller needs it, if the provider gives such
   * ones. Fails with a reason that users understand.
   */
  async getValidAccessToken(accountId: string, neededSeconds?: number): Promise<string> {
    try {
      return await this.#tokens.getValidAccessToken(accountId, neededSeconds);
    } catch (error) {
      if (error instanceof TokenNotFoundError) throw error;
      throw new Error(describeFailure(error, this.#provider.name), { cause: error });
    }
  }

  /** Lets the user connect an account in the browser, and tells them if that fails. */
  async authenticate(): Promise<CloudStorageAccount> {
    const { analyticsV2, desktopShell, sendIPCEvent } = this.#services;
    const { slug, name, client } = this.#provider;
    const track = analyticsV2.trackEventWithStatus("v2_cloud_storage_account_connected", { provider: slug });
    track("start");
    try {
      const account = await signIn({
        service: name,
        client,
        redirectUris: listRedirectUris(),
        openBrowser: (address) => this.#openBrowser(address),
        timeoutMs: this.#patience.signInMs,
        signal: this.#end.signal,
        accept: (tokens) => this.#connect(tokens),
        answerBrowser: (response, failure) => showResultPage(response, name, failure),
        tellFailure: (failure) => {
          const message = `${name} could not be connected. ${describeFailure(failure, name)}`;
          sendIPCEvent("showToast", { toastTrigger: "backup", toastType: "error", message });
        },
      });
      focusMainWindow(desktopShell);
      track("success");
      return account;
    } catch (error) {
      this.#logger.error(`${name} authentication failed`, { error });
      track("failure");
      throw error;
    }
  }

  disconnectAccount(accountId: string): void {
    const { analyticsV2 } = this.#services;
    const track = analyticsV2.trackEventWithStatus("v2_cloud_storage_account_disconnected", { provider: this.slug });
    track("start");
    try {
      if (!this.getAccount(accountId)) throw new Error(`Account ${accountId} not found`);
      this.#tokens.remove(accountId);
      this.#save(this.#listOthers(accountId));
      this.#tellWindows("accountRemoved", accountId);
      track("success");
    } catch (error) {
      track("failure");
      throw error;
    }
  }

  disconnectAll(): void {
    const accounts = this.getAccounts();
    this.#tokens.removeAll();
    this.#save([]);
    for (const { id } of accounts) this.#tellWindows("accountRemoved", id);
  }

  async #openBrowser(address: string): Promise<void> {
    const tooLate = delay(this.#patience.browserMs, undefined, { ref: false }).then(() => {
      throw new Error("The system did not answer.");
    });
    try {
      await Promise.race([this.#services.desktopShell.desktop.openExternal(address), tooLate]);
    } catch (error) {
      throw new Error("Failed to open browser", { cause: error });
    }
  }

  /** An account that signs in again moves to the end, with its new name and address. */
  async #connect(tokens: OAuthTokens): Promise<CloudStorageAccount> {
    const account = await this.#requestAccount(tokens.accessToken);
    this.#tokens.store(account.id, tokens);
    this.#save([...this.#listOthers(account.id), account]);
    this.#tellWindows("accountAdded", account);
    return account;
  }

  async #requestAccount(accessToken: string): Promise<CloudStorageAccount> {
    const { userInfo, parseUserInfo } = this.#provider;
    const headers = { authorization: `Bearer ${accessToken}` };
    const response = await fetchWithRetry(userInfo.url, { method: userInfo.method, headers });
    const { email, displayName, ...user } = parseUserInfo((await response.json()) as Record<string, unknown>);
    const id = readText(user.id);
    if (!id) throw new Error(`${this.#provider.name} did not say whose account this is.`);
    return { id, email: readText(email) ?? "", displayName: readText(displayName) };
  }

  #listOthers(accountId: string): CloudStorageAccount[] {
    return this.getAccounts().filter(({ id }) => id !== accountId);
  }

  #save(accounts: CloudStorageAccount[]): void {
    writeSecrets(this.#services.userData, `${this.slug}Accounts`, accounts);
  }

  #tellWindows(event: "accountAdded" | "accountRemoved", subject: CloudStorageAccount | string): void {
    for (const window of this.#services.desktopShell.windows.all()) window.send(`${this.slug}:${event}`, subject);
  }
}

/** In another order each time, so that no other program can foresee the place and wait there. */
function listRedirectUris(): string[] {
  const order = ports.map((port) => ({ port, place: Math.random() })).toSorted((a, b) => a.place - b.place);
  return ["127.0.0.1", "[::1]"].flatMap((host) => order.map(({ port }) => `http://${host}:${port}/callback`));
}
