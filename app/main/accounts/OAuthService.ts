import type { ServerResponse } from "node:http";
import type { Logger } from "../../shared/logging.ts";
import { writeSecrets } from "../platform/app/writeSecrets.ts";
import { describeSignInFailure } from "../platform/signIn/describeSignInFailure.ts";
import type { OAuthClient, OAuthTokens } from "../platform/signIn/OAuthClient.ts";
import { NoFreePortError } from "../platform/signIn/OAuthLoopbackServer.ts";
import { OAuthTokenManager, TokenNotFoundError } from "../platform/signIn/OAuthTokenManager.ts";
import { signIn } from "../platform/signIn/signIn.ts";
import type { AccountsFloor } from "./AccountsFloor.ts";
import { tellSignedOut } from "./tellSignedOut.ts";

type Collaborators = Pick<AccountsFloor, "browserManager" | "orvelLogger" | "sendIPCEvent" | "userData">;

/** What differs between the services. */
interface Account {
  /** The service, as people know it. */
  service: string;
  /** How the names of its events begin. */
  channel: "orvelHubOauth" | "velOauth";
  /** Where the tokens are kept. */
  recordName: string;
  /** The service sends browsers back to these ports only. */
  ports: number[];
  /** The failure if all of them are taken. */
  noPortMessage: string;
  /** Tokens that expire sooner are renewed first. */
  marginSeconds: number;
  /** Without all of these, stored tokens count as none. */
  needed: (keyof StoredTokens)[];
}

/** The names in the record. */
interface StoredTokens {
  idToken?: string;
  accessToken: string;
  refreshToken?: string;
  /** In milliseconds since the epoch. */
  expiration: number;
}

const signInMs = 10 * 60_000;

/**
 * Signs the user in to one of the maker's own services. They stay signed in until they sign out or the service refuses to
 * renew their access, however long it can't be reached.
 */
export abstract class OAuthService {
  protected readonly logger: Logger;
  readonly #services: Collaborators;
  readonly #account: Account;
  readonly #end = new AbortController();
  #manager: OAuthTokenManager | undefined;
  #tokens: OAuthTokens | undefined;

  constructor(services: Collaborators, account: Account) {
    this.#services = services;
    this.#account = account;
    this.logger = services.orvelLogger.child({ thread: "main", class: this.constructor.name });
  }

  onDestroy(): void {
    this.#end.abort();
  }

  /** Lets the user sign in in the browser, and tells them if that fails. Several sign-ins can run at once. */
  async authenticate(): Promise<OAuthTokens> {
    const { service, channel, ports, noPortMessage } = this.#account;
    const explain = (error: unknown) =>
      error instanceof NoFreePortError ? new Error(noPortMessage, { cause: error }) : error;
    try {
      return await signIn({
        service,
        client: this.createClient(),
        redirectUris: ports.map((port) => `http://localhost:${port}/callback`),
        openBrowser: async (address) => {
          if (!(await this.#services.browserManager.openInBrowser(address))) throw new Error("Failed to open browser");
        },
        timeoutMs: signInMs,
        signal: this.#end.signal,
        accept: (tokens) => {
          this.#store(tokens);
          this.#services.sendIPCEvent(`${channel}:success`);
          return tokens;
        },
        answerBrowser: (response, failure) => this.answerBrowser(response, failure),
        tellFailure: (error) => {
          const message = `${service} could not be connected. ${describeSignInFailure(explain(error), service)}`;
          this.#services.sendIPCEvent("showToast", { toastTrigger: "account", toastType: "error", message });
        },
      });
    } catch (error) {
      const failure = explain(error);
      this.logger.error(`The sign-in to ${service} failed.`, { error: failure });
      throw failure;
    }
  }

  /** Returns nothing if nobody is signed in. Fails with the reason if no token can be had now, for example without network. */
  async getAccessToken(): Promise<string | undefined> {
    this.#manager ??= new OAuthTokenManager({
      client: this.createClient(),
      record: {
        read: () => this.readTokens(),
        write: (tokens) => {
          // The service takes no refresh token twice. So the new one counts, even if the disk is full.
          this.#tokens = tokens;
          this.#store(tokens);
        },
        remove: () => this.#endSignIn(),
      },
      marginSeconds: this.#account.marginSeconds,
      logger: this.logger,
    });
    try {
      return await this.#manager.getValidAccessToken();
    } catch (error) {
      if (error instanceof TokenNotFoundError) return undefined;
      throw new Error(describeSignInFailure(error, this.#account.service), { cause: error });
    }
  }

  /** Sends a request in the user's name. Tokens may end before their time, so whoever refuses one gets another. */
  async sendWithToken(send: (accessToken: string | undefined) => Promise<Response>): Promise<Response> {
    const accessToken = await this.getAccessToken();
    const response = await send(accessToken);
    if (response.status !== 401 || !accessToken) return response;
    if (this.#tokens?.accessToken === accessToken) this.#tokens = { ...this.#tokens, expiresAt: 0 };
    const nextToken = await this.getAccessToken();
    return nextToken ? await send(nextToken) : response;
  }

  /** Signs out on this computer. */
  clearTokens(): void {
    this.#tokens = undefined;
    this.#services.userData.remove(this.#account.recordName);
  }

  protected abstract createClient(): OAuthClient;

  /** Shows in the browser how the sign-in has ended. */
  protected abstract answerBrowser(response: ServerResponse, failure?: unknown): void;

  /** Called after each sign-in and each renewal. */
  protected onTokens(_tokens: OAuthTokens): void {}

  protected readTokens(): OAuthTokens | undefined {
    const { recordName, needed } = this.#account;
    if (this.#tokens) return this.#tokens;
    const stored = this.#services.userData.get<Partial<StoredTokens>>(recordName, {});
    if (!needed.every((name) => stored[name])) return undefined;
    const { expiration, ...tokens } = stored as StoredTokens;
    this.#tokens = { ...tokens, expiresAt: expiration };
    return this.#tokens;
  }

  #store(tokens: OAuthTokens): void {
    const { idToken = "", accessToken, refreshToken, expiresAt: expiration } = tokens;
    const { userData } = this.#services;
    writeSecrets(userData, this.#account.recordName, { idToken, accessToken, refreshToken, expiration });
    this.#tokens = tokens;
    this.onTokens(tokens);
  }

  #endSignIn(): void {
    const { service, channel } = this.#account;
    this.clearTokens();
    this.#services.sendIPCEvent(`${channel}:signedOut`);
    tellSignedOut(this.#services, service);
  }
}
