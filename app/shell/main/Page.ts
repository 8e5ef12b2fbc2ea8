import type { WebSocket } from "ws";
import { socketEnds, type FromPage, type ToPage } from "../protocol.ts";

const MAX_WAITING = 10_000;
const WAIT_FOR_SENT_MS = 1000;
const PAUSE_MS = 250;

/** How many messages the page has sent and received. */
export interface PageCounts {
  sent: number;
  received: number;
}

export interface PageListener {
  onMessage(page: Page, message: FromPage): void;
  onConnect(page: Page): void;
  onDisconnect(page: Page): void;
}

/**
 * One load of a window's document. Messages are queued while the page is disconnected and arrive in order. If messages
 * were lost with a connection, the page is told to reload.
 */
export class Page {
  readonly id: number;
  /** The document was sent to the browser. */
  isServed = false;
  readonly #listener: PageListener;
  #socket: WebSocket | null = null;
  #waiting: string[] = [];
  #isComplete = true;
  /** Runs after a message that later ones replace, and holds the latest of them. */
  #pause: { latest?: string } | null = null;
  #sentCount = 0;
  #receivedCount = 0;
  readonly #waitingForCount = new Set<{ count: number; reached(): void }>();

  constructor(id: number, listener: PageListener) {
    this.id = id;
    this.#listener = listener;
  }

  /** False once messages to the page were lost. */
  get isComplete(): boolean {
    return this.#isComplete;
  }

  get isConnected(): boolean {
    return this.#socket !== null;
  }

  send(message: ToPage): void {
    this.transmit(JSON.stringify(message));
  }

  /** Sends a message that is already JSON. */
  transmit(text: string): void {
    const latest = this.#pause?.latest;
    if (latest !== undefined) {
      delete this.#pause!.latest;
      this.#transmitNow(latest);
    }
    this.#transmitNow(text);
  }

  /**
   * For large messages that replace each other, which would pile up while the page is slow. In quick succession, only
   * the first and then the latest one of each quarter second are sent. Other messages never overtake them.
   */
  transmitPaced(text: string): void {
    if (this.#pause) {
      this.#pause.latest = text;
      return;
    }
    this.#pause = {};
    this.#transmitNow(text);
    const timer = setInterval(() => {
      // The page still has to read what was sent before.
      if (this.#socket?.bufferedAmount) return;
      clearInterval(timer);
      const latest = this.#pause?.latest;
      this.#pause = null;
      if (latest !== undefined) this.transmitPaced(latest);
    }, PAUSE_MS).unref();
  }

  #transmitNow(text: string): void {
    const socket = this.#socket;
    if (socket && socket.readyState === socket.OPEN) this.#write(socket, text);
    else if (this.#isComplete) this.#waiting.push(text);
    if (this.#waiting.length > MAX_WAITING) {
      this.#isComplete = false;
      this.#waiting = [];
    }
  }

  connect(socket: WebSocket, counts: PageCounts): void {
    // Synchronous requests bring messages too, so we may have received more than the page had counted.
    const hasAll = counts.sent <= this.#receivedCount && counts.received === this.#sentCount;
    if (!this.#isComplete || !hasAll) {
      socket.close(socketEnds.reload);
      return;
    }
    this.#socket?.terminate();
    this.#socket = socket;
    socket.on("message", (data: Buffer, isBinary) => {
      const message = isBinary ? null : readMessage(data.toString());
      if (message) this.receive(message);
      else socket.close(1007, "This is not a message.");
    });
    // Errors that end a connection, such as a message over the limit, trigger `close` too.
    socket.on("error", () => undefined);
    socket.on("close", () => {
      if (this.#socket !== socket) return;
      this.#socket = null;
      this.#listener.onDisconnect(this);
    });
    for (const text of this.#waiting.splice(0)) this.#write(socket, text);
    this.#listener.onConnect(this);
  }

  receive(message: FromPage): void {
    this.#receivedCount++;
    this.#listener.onMessage(this, message);
    for (const waiting of this.#waitingForCount) if (this.#receivedCount >= waiting.count) waiting.reached();
  }

  /** Waits until this many of the page's messages were handled. Gives up after a second, since they may be lost. */
  async whenReceived(count: number): Promise<void> {
    if (this.#receivedCount >= count) return;
    const { promise, resolve: reached } = Promise.withResolvers<void>();
    const waiting = { count, reached };
    this.#waitingForCount.add(waiting);
    const timer = setTimeout(reached, WAIT_FOR_SENT_MS);
    await promise;
    clearTimeout(timer);
    this.#waitingForCount.delete(waiting);
  }

  end(reason: keyof typeof socketEnds): void {
    this.#isComplete = false;
    this.#waiting = [];
    this.#socket?.close(socketEnds[reason]);
  }

  #write(socket: WebSocket, text: string): void {
    this.#sentCount++;
    socket.send(text);
  }
}

const types: readonly string[] = ["send", "invoke", "call", "answer"] satisfies FromPage["type"][];

export function readMessage(text: string): FromPage | null {
  try {
    const message: unknown = JSON.parse(text);
    return isMessage(message) ? message : null;
  } catch {
    return null;
  }
}

export function isMessage(value: unknown): value is FromPage {
  if (typeof value !== "object" || value === null || !("type" in value)) return false;
  return (
    types.includes(String(value.type)) && (value.type === "answer" || ("args" in value && Array.isArray(value.args)))
  );
}
