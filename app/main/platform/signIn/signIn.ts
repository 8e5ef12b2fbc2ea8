import { randomBytes } from "node:crypto";
import type { ServerResponse } from "node:http";
import { setTimeout as delay } from "node:timers/promises";
import type { OAuthClient, OAuthTokens } from "./OAuthClient.ts";
import { NoFreePortError, OAuthLoopbackServer } from "./OAuthLoopbackServer.ts";

interface SignIn<Result> {
  /** To what the user signs in, as they know it. */
  service: string;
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
  /** Tells the user why it has failed. Not called if they have forgotten this attempt by then. */
  tellFailure: (failure: unknown) => void;
}

export class SignInTimeoutError extends Error {
  override readonly name = "SignInTimeoutError";

  constructor() {
    super("OAuth callback timeout");
  }
}

/** A later sign-in needed the address. */
class SignInReplacedError extends Error {
  override readonly name = "SignInReplacedError";

  constructor() {
    super("Another sign-in has taken the place of this one");
  }
}

/** The sign-ins that wait for the browser, oldest first, with what ends them. */
const waiting = new Map<OAuthLoopbackServer, (reason: Error) => void>();

/** The latest sign-in to each service that has worked. */
const latestSuccesses = new Map<string, object>();

/**
 * Lets the user sign in in the browser. Several sign-ins can run at once, as many as there are addresses. When this settles,
 * nothing listens any more for the browser.
 */
export async function signIn<Result>(options: SignIn<Result>): Promise<Result> {
  const { service, signal, tellFailure } = options;
  const earlierSuccess = latestSuccesses.get(service);
  try {
    return await attempt(options);
  } catch (error) {
    // Who closes the browser's page and begins anew forgets the first attempt.
    const hasSignedInSince = latestSuccesses.get(service) !== earlierSuccess;
    const isForgotten =
      error instanceof SignInReplacedError || (error instanceof SignInTimeoutError && hasSignedInSince);
    if (!isForgotten && !signal.aborted) tellFailure(error);
    throw error;
  }
}

async function attempt<Result>(options: SignIn<Result>): Promise<Result> {
  const { client, redirectUris, openBrowser, timeoutMs, signal, accept, answerBrowser } = options;
  await using server = await takeAddress(redirectUris);
  const secrets = { state: createSecret(), codeVerifier: createSecret(), redirectUri: server.redirectUri };
  try {
    const noBrowser = openBrowser(client.getSignInAddress(secrets)).then(() => new Promise<never>(() => {}));
    const timeout = delay(timeoutMs, undefined, { signal, ref: false }).then(() => {
      throw new SignInTimeoutError();
    });
    const { promise: replacement, reject: replace } = Promise.withResolvers<never>();
    waiting.set(server, replace);
    const callback = server.receiveCode(secrets.state, (response) =>
      answerBrowser(response, new Error("Invalid state parameter. Please try again.")),
    );
    const code = await Promise.race([callback, timeout, noBrowser, replacement]).finally(() => waiting.delete(server));
    const result = await accept(await client.exchangeCode(code, secrets));
    latestSuccesses.set(options.service, options);
    server.answerSuccess((response) => answerBrowser(response));
    return result;
  } catch (error) {
    server.answer((response) => answerBrowser(response, error));
    throw error;
  }
}

/** Who has closed the browser's page a few times must still be able to sign in. So the oldest sign-in makes room. */
async function takeAddress(redirectUris: string[]): Promise<OAuthLoopbackServer> {
  try {
    return await OAuthLoopbackServer.start(redirectUris);
  } catch (error) {
    const oldest = [...waiting.keys()].find(({ redirectUri }) => redirectUris.includes(redirectUri));
    if (!(error instanceof NoFreePortError) || !oldest) throw error;
    waiting.get(oldest)!(new SignInReplacedError());
    waiting.delete(oldest);
    await oldest[Symbol.asyncDispose]();
    return await takeAddress(redirectUris);
  }
}

function createSecret(): string {
  return randomBytes(32).toString("base64url");
}
