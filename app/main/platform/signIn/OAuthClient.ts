import { createHash } from "node:crypto";
import { readText } from "../../../shared/helpers/readText.ts";
import { fetchWithRetry, HttpStatusError } from "../http/fetchWithRetry.ts";
import { OAuthError } from "./OAuthError.ts";

/** What the provider knows of the application, and where the application finds the provider. */
export interface Registration {
  authorizationUrl: string;
  tokenUrl: string;
  clientId: string;
  clientSecret?: string;
  scopes?: string[];
  /** What this provider expects of its sign-in page's address, beside what all providers expect. */
  parameters?: Record<string, string>;
  /** As what the application asks for tokens. */
  userAgent?: string;
}

/** Some of them are stored as they are, so these names can't change. */
export interface OAuthTokens {
  accessToken: string;
  refreshToken?: string;
  /** Only from providers that also tell who has signed in. */
  idToken?: string;
  /** In milliseconds since the epoch. */
  expiresAt: number;
  tokenType?: string;
}

/** What belongs to one sign-in and proves that an answer does too. */
export interface SignInSecrets {
  state: string;
  codeVerifier: string;
  redirectUri: string;
}

const defaultLifetimeSeconds = 3600;

/** Speaks OAuth 2.0 with one provider, as programs do that can't keep a secret: with PKCE. */
export class OAuthClient {
  readonly #registration: Registration;

  constructor(registration: Registration) {
    this.#registration = registration;
  }

  get clientId(): string {
    return this.#registration.clientId;
  }

  /** Returns the address of the page on which the user signs in. */
  getSignInAddress({ state, codeVerifier, redirectUri }: SignInSecrets): string {
    const { authorizationUrl, clientId, scopes, parameters } = this.#registration;
    const query = new URLSearchParams({
      client_id: clientId,
      response_type: "code",
      ...(scopes && { scope: scopes.join(" ") }),
      state,
      code_challenge: createHash("sha256").update(codeVerifier).digest("base64url"),
      code_challenge_method: "S256",
      ...parameters,
      redirect_uri: redirectUri,
    });
    return `${authorizationUrl}?${query}`;
  }

  async exchangeCode(code: string, { codeVerifier, redirectUri }: SignInSecrets): Promise<OAuthTokens> {
    return await this.#requestTokens({
      code,
      grant_type: "authorization_code",
      redirect_uri: redirectUri,
      code_verifier: codeVerifier,
    });
  }

  /** Providers may leave out what has not changed, so the old tokens fill in. */
  async refresh({ refreshToken, idToken }: OAuthTokens): Promise<OAuthTokens> {
    if (!refreshToken) throw new OAuthError("The provider gave no token to renew the access with.");
    const tokens = await this.#requestTokens({ grant_type: "refresh_token", refresh_token: refreshToken });
    return { ...tokens, refreshToken: tokens.refreshToken ?? refreshToken, idToken: tokens.idToken ?? idToken };
  }

  async #requestTokens(request: Record<string, string>): Promise<OAuthTokens> {
    const { tokenUrl, clientId, clientSecret, userAgent } = this.#registration;
    const headers: Record<string, string> = userAgent ? { "user-agent": userAgent } : {};
    const body = new URLSearchParams({
      ...request,
      client_id: clientId,
      ...(clientSecret && { client_secret: clientSecret }),
    });
    const response = await fetchWithRetry(tokenUrl, { method: "POST", headers, body }).catch((error: unknown) => {
      throw findRefusal(error) ?? error;
    });
    const reply = parseReply(await response.text());
    const accessToken = readText(reply.access_token);
    if (!accessToken) throw new OAuthError("Invalid token response: missing access_token");
    return {
      accessToken,
      refreshToken: readText(reply.refresh_token),
      idToken: readText(reply.id_token),
      expiresAt: Date.now() + (Number(reply.expires_in) || defaultLifetimeSeconds) * 1000,
      tokenType: readText(reply.token_type),
    };
  }
}

/** Other failures, such as those of a proxy on the way, are not the provider's opinion. */
function findRefusal(error: unknown): OAuthError | undefined {
  if (!(error instanceof HttpStatusError) || (error.status !== 400 && error.status !== 401)) return undefined;
  let code: string | undefined;
  try {
    code = readText(parseReply(error.body).error);
  } catch {
    // Not every provider explains itself in JSON.
  }
  return new OAuthError(error.message, code);
}

function parseReply(text: string): Record<string, unknown> {
  try {
    return Object(JSON.parse(text)) as Record<string, unknown>;
  } catch {
    // The parser's own message quotes the text, which may hold tokens.
    throw new Error("The provider's answer can't be read.");
  }
}
