import { isTokenExpired } from "../../../shared/helpers/isTokenExpired.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { OAuthClient, OAuthTokens } from "./OAuthClient.ts";
import { OAuthError } from "./OAuthError.ts";

/** Where the tokens of one account are kept. */
export interface TokenRecord {
  read(): OAuthTokens | undefined;
  /** Throws if they can't be stored. */
  write(tokens: OAuthTokens): void;
  remove(): void;
}

interface Options {
  client: OAuthClient;
  record: TokenRecord;
  /** Tokens that expire sooner are renewed first, unless the caller needs one for longer. */
  marginSeconds: number;
  logger: Logger;
}

/** The user has to sign in again. */
export class TokenNotFoundError extends Error {
  override readonly name = "TokenNotFoundError";

  constructor() {
    super("No valid tokens available, re-authentication required");
  }
}

/** Keeps one account signed in, until the provider refuses to renew its tokens. */
export class OAuthTokenManager {
  readonly #options: Options;
  #renewal: Promise<void> | undefined;

  constructor(options: Options) {
    this.#options = options;
  }

  /**
   * Throws a `TokenNotFoundError` if nobody is signed in any more. After any other failure, such as a lost connection, a
   * later call can succeed.
   */
  async getValidAccessToken(marginSeconds = this.#options.marginSeconds): Promise<string> {
    const { record } = this.#options;
    const tokens = record.read();
    if (!tokens) throw new TokenNotFoundError();
    if (!isTokenExpired(tokens.expiresAt, marginSeconds)) return tokens.accessToken;
    // Some providers accept each refresh token only once, so all callers wait for the same renewal.
    this.#renewal ??= this.#renew(tokens).finally(() => (this.#renewal = undefined));
    await this.#renewal;
    const renewed = record.read();
    if (!renewed) throw new TokenNotFoundError();
    return renewed.accessToken;
  }

  async #renew(tokens: OAuthTokens): Promise<void> {
    const { client, record, logger } = this.#options;
    const renewed = await client.refresh(tokens).catch((error: unknown) => {
      // A wrong identifier of the application says nothing about the user's tokens.
      if (!(error instanceof OAuthError) || error.code === "invalid_client") throw error;
      logger.warn("The provider has ended the access to an account.", { error });
    });
    // The user may have signed in or out meanwhile.
    if (record.read()?.accessToken !== tokens.accessToken) return;
    if (renewed) record.write(renewed);
    else record.remove();
  }
}
