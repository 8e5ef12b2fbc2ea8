import { once } from "node:events";
import type { IncomingMessage, Server, ServerResponse } from "node:http";
import { finished } from "node:stream/promises";
import { setTimeout as delay } from "node:timers/promises";
import { hasCode } from "../../../shared/helpers/hasCode.ts";
import { isSameSecret } from "../../../node/isSameSecret.ts";
import { createServer } from "../../../node/nodeHttp.ts";
import { OAuthError } from "./OAuthError.ts";

/** Shows in the browser what has become of the sign-in. */
type Answer = (response: ServerResponse) => void;

const successPath = "/successPage";
/** A browser that is still there comes much sooner. */
const longestRedirectMs = 5000;

export class NoFreePortError extends Error {
  override readonly name = "NoFreePortError";

  constructor() {
    super("All loopback address/port combinations failed");
  }
}

/** Receives the browser that comes back from the provider's page. Ends when it is disposed. */
export class OAuthLoopbackServer implements AsyncDisposable {
  /** Where the provider has to send the browser. */
  readonly redirectUri: string;
  readonly #servers: Server[];
  readonly #answer = Promise.withResolvers<Answer>();
  readonly #answered: Promise<void>[] = [];
  readonly #successShown = Promise.withResolvers<void>();
  #showSuccess: Answer | undefined;

  private constructor(redirectUri: string, servers: Server[]) {
    this.redirectUri = redirectUri;
    this.#servers = servers;
  }

  /** Takes the first of these addresses that is free. */
  static async start(redirectUris: string[]): Promise<OAuthLoopbackServer> {
    for (const redirectUri of redirectUris) {
      const servers = await listenAt(new URL(redirectUri));
      if (servers.length > 0) return new OAuthLoopbackServer(redirectUri, servers);
    }
    throw new NoFreePortError();
  }

  /** Returns the code that the browser brings for this sign-in. Whoever comes without its state is answered by `refuse`. */
  async receiveCode(state: string, refuse: Answer): Promise<string> {
    const query = await this.#waitForProvider(state, refuse);
    const error = query.get("error");
    if (error !== null) throw new OAuthError(`OAuth error: ${error}`, error);
    const code = query.get("code");
    if (!code) throw new Error("No authorization code received");
    return code;
  }

  /** Whoever has come or still comes is answered like this. */
  answer(answer: Answer): void {
    this.#answer.resolve(answer);
  }

  /** The browser gets this answer on another page, so that neither code nor state stays in its address bar. */
  answerSuccess(answer: Answer): void {
    this.#showSuccess = answer;
    this.answer((response) => response.writeHead(303, { Location: successPath }).end());
  }

  async [Symbol.asyncDispose](): Promise<void> {
    if (this.#showSuccess) {
      await Promise.race([this.#successShown.promise, delay(longestRedirectMs, undefined, { ref: false })]);
    }
    for (const server of this.#servers) server.close();
    await Promise.all(this.#answered);
    // Browsers keep connections open, also some that they have not used yet.
    for (const server of this.#servers) server.closeAllConnections();
  }

  /**
   * Any page can lead the browser here, and everybody who uses this machine can come. Only the provider knows the state.
   * Others could otherwise end the sign-in, and have the user read whatever they give as its reason.
   */
  #waitForProvider(state: string, refuse: Answer): Promise<URLSearchParams> {
    const { promise, resolve } = Promise.withResolvers<URLSearchParams>();
    const receive = ({ url = "" }: IncomingMessage, response: ServerResponse): void => {
      const address = URL.parse(url, this.redirectUri);
      if (this.#showSuccess && address?.pathname === successPath) {
        response.once("close", () => this.#successShown.resolve());
        this.#showSuccess(response);
        return;
      }
      if (address?.pathname !== new URL(this.redirectUri).pathname) {
        response.writeHead(404, { "Content-Type": "text/html" }).end("<h1>Not Found</h1>");
        return;
      }
      if (!isSameSecret(address.searchParams.get("state") ?? "", state)) {
        refuse(response);
        return;
      }
      resolve(address.searchParams);
      // The browser may be gone by then.
      this.#answered.push(finished(response).catch(() => undefined));
      void this.#answer.promise.then((answer) => answer(response));
    };
    for (const server of this.#servers) server.on("request", receive);
    return promise;
  }
}

/**
 * Listens for browsers that go to this address. They may take `localhost` for either address of this machine, and whoever
 * held the other one would get the code. Returns no servers if the address is taken.
 */
async function listenAt({ hostname, port }: URL): Promise<Server[]> {
  const hosts = hostname === "localhost" ? ["127.0.0.1", "::1"] : [hostname.replace(/^\[|\]$/g, "")];
  const servers: Server[] = [];
  for (const host of hosts) {
    const server = createServer();
    try {
      await once(server.listen(Number(port), host), "listening");
      servers.push(server);
    } catch (error) {
      // Not every machine has both kinds of addresses.
      if (hasCode(error, "EAFNOSUPPORT") || hasCode(error, "EADDRNOTAVAIL")) continue;
      for (const other of servers) other.close();
      if (hasCode(error, "EADDRINUSE")) return [];
      throw error;
    }
  }
  return servers;
}
