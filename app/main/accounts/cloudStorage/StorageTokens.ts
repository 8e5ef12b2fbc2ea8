import type { Logger } from "../../../shared/logging.ts";
import { writeSecrets } from "../../platform/app/writeSecrets.ts";
import type { OAuthClient, OAuthTokens } from "../../platform/signIn/OAuthClient.ts";
import { OAuthTokenManager } from "../../platform/signIn/OAuthTokenManager.ts";
import type { AccountsFloor } from "../AccountsFloor.ts";

interface Options {
  userData: AccountsFloor["userData"];
  recordName: string;
  client: OAuthClient;
  logger: Logger;
}

const marginSeconds = 5 * 60;

/** The tokens of all accounts at one provider, in one encrypted record. */
export class StorageTokens {
  readonly #options: Options;
  readonly #managers = new Map<string, OAuthTokenManager>();

  constructor(options: Options) {
    this.#options = options;
  }

  /** Fails as `OAuthTokenManager` does. */
  getValidAccessToken(accountId: string, neededSeconds?: number): Promise<string> {
    let manager = this.#managers.get(accountId);
    if (!manager) {
      manager = this.#createManager(accountId);
      this.#managers.set(accountId, manager);
    }
    return manager.getValidAccessToken(neededSeconds);
  }

  store(accountId: string, tokens: OAuthTokens): void {
    this.#write({ ...this.#read(), [accountId]: tokens });
  }

  remove(accountId: string): void {
    const { [accountId]: _removed, ...others } = this.#read();
    this.#write(others);
  }

  removeAll(): void {
    this.#write({});
  }

  #createManager(accountId: string): OAuthTokenManager {
    const { client, logger } = this.#options;
    const record = {
      read: () => this.#read()[accountId],
      write: (tokens: OAuthTokens) => this.store(accountId, tokens),
      remove: () => this.remove(accountId),
    };
    return new OAuthTokenManager({ client, record, marginSeconds, logger });
  }

  #read(): Record<string, OAuthTokens> {
    return this.#options.userData.get<Record<string, OAuthTokens>>(this.#options.recordName, {});
  }

  #write(tokens: Record<string, OAuthTokens>): void {
    writeSecrets(this.#options.userData, this.#options.recordName, tokens);
  }
}
