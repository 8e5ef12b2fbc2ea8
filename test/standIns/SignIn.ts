import { createHash, randomBytes } from "node:crypto";
import { escapeHtml, sendPage } from "./page.ts";
import { type Answer, type Place, type ReceivedRequest, Refusal, type Routes, sendJson } from "./StandIn.ts";

interface Rules<Account> {
  /** The name that people read on the sign-in page. */
  service: string;
  /** The client identifiers that are registered. */
  clients: string[];
  /** The addresses to which browsers may be sent back. */
  callbacks: string[];
  /** What the application must ask for, since it could not do its work without. */
  scopes?: string[];
  hasSecret?: boolean;
  /** Each refresh token works once, and the answer has the next one. */
  rotatesRefreshTokens?: boolean;
  lifetimeSeconds: number;
  /** Whether the application has asked for a refresh token in the way that this service expects. */
  asksForRefreshToken?: (query: URLSearchParams) => boolean;
  createIdToken?: (account: Account) => string;
}

interface Grant<Account> {
  account: Account;
  client: string;
  withRefreshToken: boolean;
}

interface Code<Account> extends Grant<Account> {
  challenge: string;
  redirect: string;
}

/** OAuth 2.0 with PKCE as the services do it: a page for the browser, and tokens for whoever comes back with its code. */
export class SignIn<Account extends { email: string }> {
  readonly rules: Rules<Account>;
  /** People choose one of them on the page. The first one signs in if nobody is asked. */
  readonly accounts: Account[];
  /** Whether the page asks, or sends the browser back at once. */
  decision: "ask" | "allow" | "deny" = "ask";
  /** Those that work. A test that clears the map ends them all. */
  readonly accessTokens = new Map<string, { account: Account; expiresAtMs: number }>();
  /** As above. */
  readonly refreshTokens = new Map<string, Grant<Account>>();
  readonly #codes = new Map<string, Code<Account>>();

  constructor(rules: Rules<Account>, accounts: Account[]) {
    this.rules = rules;
    this.accounts = accounts;
  }

  /** Takes the places of the page and of the tokens. */
  listRoutes(page: Place, tokens: Place): Routes {
    const authorize = (request: ReceivedRequest) => this.#authorize(request);
    return {
      [`GET ${page}`]: authorize,
      [`POST ${page}`]: authorize,
      [`POST ${tokens}`]: (request: ReceivedRequest) => this.#exchange(request),
    };
  }

  /** Answers the browser, which comes here first without and then with the decision. */
  #authorize({ query, body }: ReceivedRequest): Answer {
    const { service, clients, callbacks, scopes = [], asksForRefreshToken = () => true } = this.rules;
    const client = query.get("client_id") ?? "";
    const redirect = query.get("redirect_uri") ?? "";
    const challenge = query.get("code_challenge") ?? "";
    if (!clients.includes(client)) return sendPage(`${service} doesn't know this application`, "", 400);
    if (!callbacks.includes(redirect)) return sendPage(`${service} doesn't know this redirect address`, "", 400);
    const sendBack = (answer: Record<string, string>): Answer => {
      const state = query.get("state");
      const location = `${redirect}?${new URLSearchParams({ ...answer, ...(state !== null && { state }) })}`;
      return { status: 303, headers: { location } };
    };
    const hasChallenge = /^[\w-]{43}$/.test(challenge) && query.get("code_challenge_method") === "S256";
    if (query.get("response_type") !== "code" || !hasChallenge) return sendBack({ error: "invalid_request" });
    const asked = query.get("scope")?.split(" ") ?? [];
    if (!scopes.every((scope) => asked.includes(scope))) return sendBack({ error: "invalid_scope" });

    const form = new URLSearchParams(body);
    const decision = form.get("decision") ?? this.decision;
    if (decision === "ask") return this.#ask(query.get("default_login"));
    if (decision === "deny") return sendBack({ error: "access_denied" });
    const account = this.accounts.find(({ email }) => email === form.get("account")) ?? this.accounts[0]!;
    const code = createSecret();
    this.#codes.set(code, { account, client, challenge, redirect, withRefreshToken: asksForRefreshToken(query) });
    return sendBack({ code });
  }

  /** Answers the application, which wants tokens for a code or for a refresh token. */
  #exchange({ body }: ReceivedRequest): Answer {
    const form = new URLSearchParams(body);
    const client = form.get("client_id") ?? "";
    const { clients, hasSecret = false, rotatesRefreshTokens } = this.rules;
    if (!clients.includes(client) || hasSecret !== Boolean(form.get("client_secret"))) refuse("invalid_client", 401);
    switch (form.get("grant_type")) {
      case "authorization_code":
        return sendJson(this.issueTokens(this.#redeemCode(form)));
      case "refresh_token": {
        const refreshToken = form.get("refresh_token") ?? "";
        const grant = this.refreshTokens.get(refreshToken);
        if (grant?.client !== client) refuse("invalid_grant");
        if (rotatesRefreshTokens) this.refreshTokens.delete(refreshToken);
        return sendJson(this.issueTokens({ ...grant, withRefreshToken: rotatesRefreshTokens === true }));
      }
      default:
        refuse("unsupported_grant_type");
    }
  }

  /** For tests that begin signed in, also without arguments. */
  issueTokens(grant: Partial<Grant<Account>> = {}) {
    const { lifetimeSeconds, createIdToken, clients } = this.rules;
    const { account = this.accounts[0]!, client = clients[0]!, withRefreshToken = true } = grant;
    const accessToken = createSecret();
    this.accessTokens.set(accessToken, { account, expiresAtMs: Date.now() + lifetimeSeconds * 1000 });
    const refreshToken = withRefreshToken ? createSecret() : undefined;
    if (refreshToken) this.refreshTokens.set(refreshToken, { account, client, withRefreshToken });
    return {
      access_token: accessToken,
      refresh_token: refreshToken,
      id_token: createIdToken?.(account),
      expires_in: lifetimeSeconds,
      token_type: "bearer",
    };
  }

  /** Returns whose token the request carries, and nothing if it has none that works. */
  findAccount({ headers }: ReceivedRequest): Account | undefined {
    const [, token = ""] = /^Bearer (.+)$/.exec(headers.authorization ?? "") ?? [];
    const found = this.accessTokens.get(token);
    return found && found.expiresAtMs > Date.now() ? found.account : undefined;
  }

  /** Ends all tokens of the account. */
  signOut(account: Account): void {
    for (const tokens of [this.accessTokens, this.refreshTokens]) {
      for (const [token, owner] of tokens) if (owner.account === account) tokens.delete(token);
    }
  }

  #redeemCode(form: URLSearchParams): Grant<Account> {
    const code = form.get("code") ?? "";
    const found = this.#codes.get(code);
    // Each code works once, also when the rest is wrong.
    this.#codes.delete(code);
    const challenge = createHash("sha256")
      .update(form.get("code_verifier") ?? "")
      .digest("base64url");
    const isRight =
      found?.client === form.get("client_id") &&
      found.redirect === form.get("redirect_uri") &&
      found.challenge === challenge;
    return isRight ? found : refuse("invalid_grant");
  }

  #ask(defaultLogin: string | null): Answer {
    const options = this.accounts.map(
      ({ email }) => `<option${email === defaultLogin ? " selected" : ""}>${escapeHtml(email)}</option>`,
    );
    return sendPage(
      `Sign in to ${this.rules.service}`,
      `<form method="post">
        <p><label>Account <select name="account">${options.join("")}</select></label></p>
        <p>Orvel wants to use this account.</p>
        <button name="decision" value="allow">Allow</button>
        <button name="decision" value="deny">Deny</button>
      </form>`,
    );
  }
}

function createSecret(): string {
  return randomBytes(24).toString("base64url");
}

function refuse(error: string, status = 400): never {
  throw new Refusal(sendJson({ error }, status));
}
