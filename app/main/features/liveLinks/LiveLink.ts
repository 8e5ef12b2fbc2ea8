import { describeReason } from "../../../node/describeReason.ts";
import type { LiveLinkState } from "../../../shared/types/LiveLink.ts";
import { ConnectionRefusedError } from "./ConnectionRefusedError.ts";
import type { Tunnel } from "./openTunnel.ts";
import { unlessAborted } from "../../../node/unlessAborted.ts";

/** An open way from a public address to a site. */
export interface Connection {
  tunnel: Tunnel;
  url: URL;
  username: string;
  password: string;
}

interface Steps {
  /** The signal ends the attempt, and later the tunnel. */
  connect(signal: AbortSignal): Promise<Connection>;
  /** Runs when nobody gets through any more, with the address that was closed. Never fails. */
  cleanUp(closed?: URL): Promise<void>;
  onChange(): void;
  /** Tells people why the link did not open, or did not stay open. */
  tell(error: unknown): void;
}

export class LocalSiteError extends Error {
  override readonly name = "LocalSiteError";
  override readonly message =
    'Double-check that the Orvel site is running and accessible in your browser locally by clicking the "View Site" button.';
}

const longestReconnectMs = 60_000;

/** One Live Link, from the wish for it until nothing of it is left. */
export class LiveLink {
  readonly #steps: Steps;
  readonly #wish = new AbortController();
  readonly #opening = Promise.withResolvers<void>();
  readonly ended: Promise<void>;
  /** Nothing until the link is open for the first time. */
  state: LiveLinkState | undefined;

  /** It begins when the site's earlier link has ended. */
  constructor(steps: Steps, earlier?: LiveLink) {
    this.#steps = steps;
    this.ended = this.#run(earlier);
  }

  /** Whether it is open or may still open. */
  get isWanted(): boolean {
    return !this.#wish.signal.aborted;
  }

  /** Done when the link is open or has failed. */
  get opened(): Promise<void> {
    return this.#opening.promise;
  }

  /** From now on nobody gets through, also if the link was just about to open. Done when nothing of it is left. */
  async stop(): Promise<void> {
    this.#end();
    await this.ended;
  }

  #end(): void {
    if (!this.isWanted) return;
    this.#wish.abort();
    this.#opening.resolve();
    this.#change({ disabling: true });
  }

  async #run(earlier?: LiveLink): Promise<void> {
    await earlier?.ended;
    let closed: URL | undefined;
    try {
      closed = await this.#stayOpen();
    } catch (error) {
      if (this.isWanted) this.#steps.tell(error);
    }
    this.#end();
    await this.#steps.cleanUp(closed);
  }

  /** Done when the link has to end. Returns the address if it was this application that has closed it. */
  async #stayOpen(): Promise<URL | undefined> {
    for (let connection = await this.#connect(); ; connection = await this.#reconnect()) {
      this.#opening.resolve();
      const end = await connection.tunnel.ended;
      if (end === "localError") this.#steps.tell(new LocalSiteError());
      if (end !== "lost") return end === "remoteShutdown" ? undefined : connection.url;
      this.#change({ reconnecting: true });
    }
  }

  async #connect(): Promise<Connection> {
    const { signal } = this.#wish;
    signal.throwIfAborted();
    const connection = await this.#steps.connect(signal);
    signal.throwIfAborted();
    const { url, username, password } = connection;
    this.state = { hostname: url.host, username, password };
    this.#steps.onChange();
    return connection;
  }

  async #reconnect(): Promise<Connection> {
    const { signal } = this.#wish;
    // Not by the clock, which goes on while the computer sleeps.
    let leftMs = longestReconnectMs;
    let reason = "";
    for (let [seconds, next] = [1, 2]; ; [seconds, next] = [next, seconds + next]) {
      const waitMs = Math.min(seconds * 1000, leftMs);
      await unlessAborted(new Promise((resolve) => setTimeout(resolve, waitMs)), signal);
      leftMs -= waitMs;
      if (leftMs === 0) throw new Error(`The connection was lost, and did not come back in a minute. ${reason}`);
      try {
        return await this.#connect();
      } catch (error) {
        if (signal.aborted || error instanceof ConnectionRefusedError) throw error;
        reason = describeReason(error);
      }
    }
  }

  #change(change: Partial<LiveLinkState>): void {
    if (!this.state) return;
    Object.assign(this.state, change);
    this.#steps.onChange();
  }
}
