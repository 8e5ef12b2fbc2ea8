/*
 * Routes what passes between the page and the main process. `PageSocket` matches answers to their
 * requests by id and hands each other message to `#receive`, which emits it to channel listeners,
 * calls a notice handler, starts an answer or aborts one. Handlers are looked up by name when a
 * message arrives, so a question that comes before its handler is registered fails instead of
 * waiting. In the other direction, `call`, `invoke` and `send` go through the socket, while
 * `askNow` blocks until it has an answer.
 */
import type {
  LayerCalls,
  LayerNotices,
  LayerQuestions,
  PageCalls,
  PageNotices,
  PageQuestions,
  PageStart,
  SyncRequest,
  ToPage,
} from "../protocol.ts";
import type { LayerConnection } from "./LayerConnection.ts";
import { PageSocket, toError } from "./PageSocket.ts";

type Calls = LayerCalls & PageCalls;
type Notices = LayerNotices & PageNotices;
type Questions = LayerQuestions & PageQuestions;

export type QuestionHandlers = {
  [Name in keyof Questions]: (
    withdrawn: AbortSignal,
    ...args: Parameters<Questions[Name]>
  ) => Promise<ReturnType<Questions[Name]>>;
};
type AnyFunction = (...args: unknown[]) => unknown;
type Listener = (event: object, ...args: never[]) => void;

/** Passes messages from the main process to their handlers in the page. */
export class PageConnection implements LayerConnection {
  readonly #start: PageStart;
  readonly #socket: PageSocket;
  /**
   * The arrays are replaced and never changed in place. `emit` can therefore walk its list to the
   * end even when a listener subscribes or unsubscribes meanwhile.
   */
  readonly #listeners = new Map<string, readonly Listener[]>();
  #questions: Partial<QuestionHandlers> = {};
  #notices: Partial<Notices> = {};
  /**
   * Keyed by the id of the question. An entry exists only while `#answer` is running for it.
   */
  readonly #withdrawals = new Map<number, AbortController>();

  constructor(start: PageStart) {
    this.#start = start;
    this.#socket = new PageSocket(start.page, {
      onMessage: (message) => this.#receive(message),
      // Shares the listeners with the channels of the main process, so code in the page subscribes
      // to it through `on`.
      onLost: () => this.emit("connection-lost"),
    });
  }

  answerQuestions(handlers: Partial<QuestionHandlers>): void {
    // Merges by name: a later handler replaces an earlier one for the same question and leaves the
    // others in place.
    this.#questions = { ...this.#questions, ...handlers };
  }

  /** Notices that came with the document are delivered immediately. */
  onNotices(handlers: Partial<Notices>): void {
    this.#notices = { ...this.#notices, ...handlers };
    for (const [name, handler] of Object.entries(handlers)) {
      const args = this.#start.notices[name as keyof PageStart["notices"]];
      if (args) (handler as AnyFunction)(...args);
    }
  }

  async call<Name extends keyof Calls>(name: Name, ...args: Parameters<Calls[Name]>): Promise<ReturnType<Calls[Name]>> {
    return (await this.#socket.ask((id) => ({ type: "call", id, name, args }))) as ReturnType<Calls[Name]>;
  }

  /** For calls whose result the page doesn't need. A failure is reported as an error of the page. */
  order<Name extends keyof Calls>(name: Name, ...args: Parameters<Calls[Name]>): void {
    this.call(name, ...args).catch(reportError);
  }

  /** Asks the layer in this page directly, without the main process. */
  askHere<Name extends keyof Questions>(name: Name, ...args: Parameters<Questions[Name]>) {
    // Nobody holds this controller, so a question asked here is never withdrawn.
    return this.#ask(name, new AbortController().signal, args) as Promise<ReturnType<Questions[Name]>>;
  }

  send(channel: string, ...args: unknown[]): void {
    this.#socket.send({ type: "send", channel, args });
  }

  invoke(channel: string, ...args: unknown[]): Promise<unknown> {
    return this.#socket.ask((id) => ({ type: "invoke", id, channel, args }));
  }

  askNow(create: (id: number) => SyncRequest["ask"]): { isMethod: true } | { value: unknown } {
    const answer = this.#socket.askNow(create);
    // The failure is thrown in the caller's own stack, because this answer arrives synchronously
    // and there is no promise to reject.
    if ("error" in answer) throw toError(answer.error);
    return answer;
  }

  on(channel: string, listener: Listener): () => void {
    this.#listeners.set(channel, [...(this.#listeners.get(channel) ?? []), listener]);
    return () => {
      const left = (this.#listeners.get(channel) ?? []).filter((other) => other !== listener);
      if (left.length > 0) this.#listeners.set(channel, left);
      else this.#listeners.delete(channel);
    };
  }

  emit(channel: string, ...args: unknown[]): void {
    for (const listener of this.#listeners.get(channel) ?? []) {
      try {
        // Listeners get an empty object in place of an event. Each call has its own `try`, so one
        // that throws doesn't keep the rest from running.
        listener({}, ...(args as never[]));
      } catch (error) {
        reportError(error);
      }
    }
  }

  #receive(message: Exclude<ToPage, { type: "answer" }>): void {
    switch (message.type) {
      case "event":
        this.emit(message.channel, ...message.args);
        break;
      case "notice":
        (this.#notices[message.name] as AnyFunction | undefined)?.(...message.args);
        break;
      case "ask":
        void this.#answer(message);
        break;
      case "withdraw":
        // A withdrawal may cross with the answer. Its controller is gone by then, and nothing
        // happens.
        this.#withdrawals.get(message.id)?.abort();
        break;
      default:
        // Fails to compile when `ToPage` gains a type that has no case here.
        message satisfies never;
    }
  }

  async #answer({ id, name, args }: Extract<ToPage, { type: "ask" }>): Promise<void> {
    const withdrawal = new AbortController();
    this.#withdrawals.set(id, withdrawal);
    try {
      // Sending is inside the `try` too: a value that is too large for the socket makes `send`
      // throw, and the asker gets that error as the answer.
      this.#socket.send({ type: "answer", id, value: await this.#ask(name, withdrawal.signal, args) });
    } catch (error) {
      this.#socket.send({ type: "answer", id, error: { message: String(error) } });
    } finally {
      this.#withdrawals.delete(id);
    }
  }

  async #ask(name: keyof Questions, withdrawn: AbortSignal, args: unknown[]): Promise<unknown> {
    const handler = this.#questions[name] as AnyFunction | undefined;
    if (!handler) throw new Error(`This page has no ${name}.`);
    return await handler(withdrawn, ...args);
  }
}
