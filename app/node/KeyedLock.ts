interface Options {
  /** The longest that one task may hold up those behind it. */
  maxHoldingMs?: number;
}

/** Runs the tasks of one key one at a time, in the order in which they came. */
export class KeyedLock {
  readonly #lastTurns = new Map<string, Promise<unknown>>();
  readonly #maxHoldingMs: number | undefined;

  constructor({ maxHoldingMs }: Options = {}) {
    this.#maxHoldingMs = maxHoldingMs;
  }

  /** A task that takes too long fails. Its signal then tells it to change nothing any more. */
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
