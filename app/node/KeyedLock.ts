interface Options {
  /** The longest time that one task may block the next ones. */
  maxHoldingMs?: number;
}

/** Runs tasks with the same key one at a time, in the order of the calls. */
export class KeyedLock {
  readonly #lastTurns = new Map<string, Promise<unknown>>();
  readonly #maxHoldingMs: number | undefined;

  constructor({ maxHoldingMs }: Options = {}) {
    this.#maxHoldingMs = maxHoldingMs;
  }

  /** If a task takes too long, the call rejects and the signal is aborted. The task must then change nothing more. */
  async run<Result>(key: string, task: (signal: AbortSignal) => Result | Promise<Result>): Promise<Result> {
    const turn = Promise.allSettled([this.#lastTurns.get(key)]).then(() => this.#hold(key, task));
    this.#lastTurns.set(key, turn);
    try {
      return await turn;
    } finally {
      if (this.#lastTurns.get(key) === turn) this.#lastTurns.delete(key);
    }
  }

  async #hold<Result>(key: string, task: (signal: AbortSignal) => Result | Promise<Result>): Promise<Result> {
    const limit = new AbortController();
    if (!this.#maxHoldingMs) return await task(limit.signal);
    const { promise: timeout, reject } = Promise.withResolvers<never>();
    const timer = setTimeout(() => {
      limit.abort(new Error(`A task under the lock "${key}" has taken longer than ${this.#maxHoldingMs} ms.`));
      reject(limit.signal.reason as Error);
    }, this.#maxHoldingMs);
    try {
      return await Promise.race([task(limit.signal), timeout]);
    } finally {
      clearTimeout(timer);
    }
  }
}
