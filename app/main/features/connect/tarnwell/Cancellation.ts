import { unlessAborted } from "../../../../node/unlessAborted.ts";
import type { DesktopShell } from "../../../../shell/shell.ts";

/** Hears when a push or pull is cancelled, until it is disposed of. From then on there is no way back. */
export class Cancellation {
  /** Otherwise its site is being deleted, and whoever does that has said what becomes of the files. */
  isFromWindow = false;
  readonly #messages: DesktopShell["messages"];
  readonly #channel: string;
  readonly #controller = new AbortController();

  constructor({ messages }: Pick<DesktopShell, "messages">, channel: string) {
    this.#messages = messages;
    this.#channel = channel;
    messages.on(channel, this.#cancel);
  }

  get signal(): AbortSignal {
    return this.#controller.signal;
  }

  /** For work that changes nothing here: after a cancel, nobody waits for it, be the platform as slow as it may. */
  async unlessCancelled<Result>(work: Promise<Result>): Promise<Result> {
    return await unlessAborted(work, this.signal);
  }

  [Symbol.dispose](): void {
    this.#messages.off(this.#channel, this.#cancel);
  }

  readonly #cancel = (event: object | null): void => {
    this.isFromWindow ||= event !== null;
    this.#controller.abort();
  };
}
