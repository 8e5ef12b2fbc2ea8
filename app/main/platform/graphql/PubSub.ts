import { setImmediate } from "node:timers/promises";

type Deliver = (payload: unknown) => void;

const PAUSE_MS = 500;

/** Delivers each payload to the current subscribers, in the order of publication. */
export class PubSub {
  readonly #subscribers = new Map<string, Set<Deliver>>();
  /** By topic, the last payload that came during the topic's pause. */
  readonly #pauses = new Map<string, { last?: unknown }>();

  publish(topic: string, payload: unknown): void {
    for (const deliver of this.#subscribers.get(topic) ?? []) deliver(payload);
  }

  /**
   * For large payloads that replace each other. In quick succession, only the first and then the latest one of each
   * half second are published. Payloads should read their data only when they are sent, so that it is never old.
   */
  publishPaced(topic: string, payload: unknown): void {
    const pause = this.#pauses.get(topic);
    if (pause) {
      pause.last = payload;
      return;
    }
    this.#pauses.set(topic, {});
    this.publish(topic, payload);
    setTimeout(() => {
      const { last } = this.#pauses.get(topic)!;
      this.#pauses.delete(topic);
      if (last !== undefined) this.publishPaced(topic, last);
    }, PAUSE_MS).unref();
  }

  /** The subscription starts with this call, not with the first `next`, and ends with `return`. */
  subscribe<Payload>(
    topics: string | readonly string[],
    filter: (payload: Payload) => boolean = () => true,
  ): AsyncIterableIterator<Payload> {
    const chosen = [topics].flat();
    const subscription = new Subscription<Payload>(() => {
      for (const topic of chosen) this.#subscribers.get(topic)?.delete(deliver);
    });
    const deliver: Deliver = (payload) => {
      if (filter(payload as Payload)) subscription.deliver(payload as Payload);
    };
    for (const topic of chosen) {
      const subscribers = this.#subscribers.get(topic) ?? new Set();
      this.#subscribers.set(topic, subscribers.add(deliver));
    }
    return subscription;
  }
}

class Subscription<Payload> implements AsyncIterableIterator<Payload> {
  readonly #onEnd: () => void;
  #hasEnded = false;
  /** Payloads that have not been read yet. */
  readonly #payloads: Payload[] = [];
  /** Calls of `next` that are waiting for a payload. */
  readonly #readers: ((result: IteratorResult<Payload>) => void)[] = [];

  constructor(onEnd: () => void) {
    this.#onEnd = onEnd;
  }

  deliver(payload: Payload): void {
    const reader = this.#readers.shift();
    if (reader) reader({ done: false, value: payload });
    else this.#payloads.push(payload);
  }

  async next(): Promise<IteratorResult<Payload>> {
    // Many payloads may be waiting, and processing each takes a while. Let other work run in between.
    if (this.#payloads.length > 0) await setImmediate();
    if (this.#hasEnded) return { done: true, value: undefined };
    if (this.#payloads.length > 0) return { done: false, value: this.#payloads.shift()! };
    return await new Promise((resolve) => this.#readers.push(resolve));
  }

  async return(): Promise<IteratorResult<Payload>> {
    this.#hasEnded = true;
    this.#onEnd();
    for (const reader of this.#readers.splice(0)) reader({ done: true, value: undefined });
    return await this.next();
  }

  [Symbol.asyncIterator](): this {
    return this;
  }
}
