import {
  maxMessageBytes,
  socketEnds,
  type Failure,
  type FromPage,
  type SyncAnswer,
  type SyncRequest,
  type ToPage,
} from "../protocol.ts";

const RETRY_MS = 100;
const LONGEST_RETRY_MS = 2000;
const MAX_RETRIES = 20;

const LOST = "The connection with the application was lost.";

interface Pending {
  resolve: (value: unknown) => void;
  reject: (error: Error) => void;
}

interface PageSocketListener {
  onMessage(message: Exclude<ToPage, { type: "answer" }>): void;
  /** The connection is lost, and everything that waited for an answer has failed. */
  onLost(): void;
}

/** The page's connection to the main process. Messages are queued while it is down. */
export class PageSocket {
  readonly #page: number;
  readonly #listener: PageSocketListener;
  readonly #address = location.href;
  #socket: WebSocket;
  #unsent: FromPage[] = [];
  #sentCount = 0;
  #receivedCount = 0;
  #retries = 0;
  #hasEnded = false;
  #lastId = 0;
  readonly #pending = new Map<number, Pending>();

  constructor(page: number, listener: PageSocketListener) {
    this.#page = page;
    this.#listener = listener;
    this.#socket = this.#connect();
  }

  send(message: FromPage): void {
    if (this.#hasEnded) throw new Error(LOST);
    const text = JSON.stringify(message);
    // Counting bytes is slow, so it is only done for long texts. A character has at most three bytes.
    if (text.length * 3 > maxMessageBytes && new Blob([text]).size > maxMessageBytes) {
      throw new Error("This message is too large.");
    }
    if (this.#socket.readyState === WebSocket.OPEN) this.#transmit(text);
    else this.#unsent.push(message);
  }

  /** Creates a message with a new id, sends it and waits for the answer with that id. */
  ask(create: (id: number) => FromPage): Promise<unknown> {
    const { promise, resolve, reject } = Promise.withResolvers<unknown>();
    const id = ++this.#lastId;
    this.#pending.set(id, { resolve, reject });
    try {
      this.send(create(id));
    } catch (error) {
      this.#pending.delete(id);
      reject(error);
    }
    return promise;
  }

  /** Blocks the page until the main process has answered. Messages sent earlier are handled first. */
  askNow(create: (id: number) => SyncRequest["ask"]): Exclude<SyncAnswer, { isPromise: true }> {
    const id = ++this.#lastId;
    const unsent = this.#unsent.splice(0);
    this.#sentCount += unsent.length;
    const body: SyncRequest = { page: this.#page, sentCount: this.#sentCount, unsent, ask: create(id) };
    const request = new XMLHttpRequest();
    request.open("POST", new URL("sync", this.#address), false);
    request.setRequestHeader("Content-Type", "application/json");
    request.send(JSON.stringify(body));
    if (request.status !== 200) throw new Error(request.responseText || "The application doesn't answer.");
    const answer = JSON.parse(request.responseText) as SyncAnswer;
    if (!("isPromise" in answer)) return answer;
    const { promise, resolve, reject } = Promise.withResolvers<unknown>();
    this.#pending.set(id, { resolve, reject });
    return { value: promise };
  }

  #connect(): WebSocket {
    const query = new URLSearchParams({
      page: String(this.#page),
      sent: String(this.#sentCount),
      received: String(this.#receivedCount),
    });
    const socket = new WebSocket(new URL(`socket?${query}`, this.#address.replace(/^http/, "ws")));
    let wasOpen = false;
    socket.addEventListener("open", () => {
      wasOpen = true;
      this.#retries = 0;
      for (const message of this.#unsent.splice(0)) this.#transmit(JSON.stringify(message));
    });
    socket.addEventListener("message", ({ data }: MessageEvent<string>) => this.#receive(JSON.parse(data) as ToPage));
    socket.addEventListener("close", ({ code }) => this.#leave(code, wasOpen));
    return socket;
  }

  #leave(code: number, wasOpen: boolean): void {
    if (code === socketEnds.reload) location.reload();
    else if (code === socketEnds.closed) closePage();
    this.#hasEnded = code === socketEnds.closed || code === socketEnds.replaced || this.#retries >= MAX_RETRIES;
    if (wasOpen || this.#hasEnded) this.#failPending();
    if (this.#hasEnded) return;
    setTimeout(
      () => {
        this.#socket = this.#connect();
      },
      Math.min(RETRY_MS * 2 ** this.#retries++, LONGEST_RETRY_MS),
    );
  }

  #failPending(): void {
    const failed = [...this.#pending.values()];
    this.#pending.clear();
    for (const { reject } of failed) reject(new Error(LOST));
    this.#listener.onLost();
  }

  #transmit(text: string): void {
    this.#sentCount++;
    this.#socket.send(text);
  }

  #receive(message: ToPage): void {
    this.#receivedCount++;
    if (message.type !== "answer") {
      this.#listener.onMessage(message);
      return;
    }
    const pending = this.#pending.get(message.id);
    this.#pending.delete(message.id);
    if ("error" in message) pending?.reject(toError(message.error));
    else pending?.resolve(message.value);
  }
}

function closePage(): void {
  window.close();
  // Browsers don't let a page close a tab that the user opened.
  document.body.replaceChildren("This window is closed.");
}

/** Turns a failure in the main process into an `Error` with the same members. */
export function toError({ message, stack, code }: Failure): Error {
  const error = new Error(message);
  if (stack) error.stack = stack;
  return code === undefined ? error : Object.assign(error, { code });
}
