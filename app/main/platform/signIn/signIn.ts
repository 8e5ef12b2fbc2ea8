import { randomBytes } from "node:crypto";
import type { ServerResponse } from "node:http";
import { setTimeout as delay } from "node:timers/promises";
import type { OAuthClient, OAuthTokens } from "./OAuthClient.ts";
import { OAuthLoopbackServer } from "./OAuthLoopbackServer.ts";

interface SignIn<Result> {
  client: OAuthClient;
  /** The addresses on this machine to which the provider may send the browser back. The first free one is taken. */
  redirectUris: string[];
  /** Rejects if there is no browser. Some systems only answer when it is closed again. */
  openBrowser: (address: string) => Promise<void>;
  /** How long the user may take. */
  timeoutMs: number;
  /** Ends the wait for the user early. */
  signal: AbortSignal;
  /** Receives the tokens. If this fails, the sign-in has failed. */
  accept: (tokens: OAuthTokens) => Result | Promise<Result>;
  /** Shows in the browser how it has ended. */
  answerBrowser: (response: ServerResponse, failure?: unknown) => void;
}

export class SignInTimeoutError extends Error {
  override readonly name = "SignInTimeoutError";

  constructor() {
    super("OAuth callback timeout");
  }
}

/**
 * Lets the user sign in in the browser. Several sign-ins can run at once. When this settles, nothing listens any more for
 * the browser.
 */
export async function signIn<Result>(options: SignIn<Result>): Promise<Result> {
  const { client, redirectUris, openBrowser, timeoutMs, signal, accept, answerBrowser } = options;
  await using server = await OAuthLoopbackServer.start(redirectUris);
  const secrets = { state: createSecret(), codeVerifier: createSecret(), redirectUri: server.redirectUri };
  try {
    const noBrowser = openBrowser(client.getSignInAddress(secrets)).then(() => new Promise<never>(() => {}));
    const timeout = delay(timeoutMs, undefined, { signal, ref: false }).then(() => {
      throw new SignInTimeoutError();
    });
    const code = await Promise.race([server.receiveCode(secrets.state), timeout, noBrowser]);
    const result = await accept(await client.exchangeCode(code, secrets));
    server.answer((response) => answerBrowser(response));
    return result;
  } catch (error) {
    server.answer((response) => answerBrowser(response, error));
    throw error;
  }
}

function createSecret(): string {
  return randomBytes(32).toString("base64url");
}
