import type { MessageBus, SenderEvent } from "../shell.ts";

type Handler = (event: SenderEvent, ...args: never[]) => unknown;

interface Entry {
  listener(event: SenderEvent | null, ...args: never[]): void;
  isOnce: boolean;
}

export class Messages implements MessageBus {
  readonly #entries = new Map<string, readonly Entry[]>();
  readonly #handlers = new Map<string, Handler>();
  readonly #unheardListeners: Parameters<MessageBus["onUnheard"]>[0][] = [];

  on(channel: string, listener: Entry["listener"]): void {
    this.#keep(channel, [...this.#find(channel), { listener, isOnce: false }]);
  }

  once(channel: string, listener: Entry["listener"]): void {
    this.#keep(channel, [...this.#find(channel), { listener, isOnce: true }]);
  }

  off(channel: string, listener: (...args: never[]) => void): void {
    this.#remove(
      channel,
      this.#find(channel).findLast((entry) => entry.listener === listener),
    );
  }

  removeAllListeners(channel: string): void {
    this.#entries.delete(channel);
  }

  emit(channel: string, ...args: unknown[]): void {
    this.raise(channel, null, args);
  }

  emitJson(channel: string, args: string): void {
    if (this.#entries.has(channel)) this.emit(channel, ...(JSON.parse(args) as unknown[]));
  }

  /** Returns false when nobody listens. */
  raise(channel: string, event: SenderEvent | null, args: unknown[]): boolean {
    const entries = this.#find(channel);
    if (event && entries.length === 0) for (const listener of this.#unheardListeners) listener(channel, event, args);
    for (const entry of entries) {
      if (entry.isOnce) this.#remove(channel, entry);
      entry.listener(event, ...(args as never[]));
    }
    return entries.length > 0;
  }

  onUnheard(listener: Parameters<MessageBus["onUnheard"]>[0]): void {
    this.#unheardListeners.push(listener);
  }

  handle(channel: string, handler: Handler): void {
    if (this.#handlers.has(channel)) throw new Error(`Requests on ${channel} have a handler already.`);
    this.#handlers.set(channel, handler);
  }

  async answer(channel: string, event: SenderEvent, args: unknown[]): Promise<unknown> {
    const handler = this.#handlers.get(channel);
    if (!handler) throw new Error(`Nothing answers requests on ${channel}.`);
    return await handler(event, ...(args as never[]));
  }

  #find(channel: string): readonly Entry[] {
    return this.#entries.get(channel) ?? [];
  }

  #remove(channel: string, gone: Entry | undefined): void {
    this.#keep(
      channel,
      this.#find(channel).filter((entry) => entry !== gone),
    );
  }

  #keep(channel: string, entries: readonly Entry[]): void {
    if (entries.length > 0) this.#entries.set(channel, entries);
    else this.#entries.delete(channel);
  }
}
