/** Runs the tasks of one key one at a time, in the order in which they came. */
export class KeyedLock {
  readonly #lastTurns = new Map<string, Promise<unknown>>();

  async run<Result>(key: string, task: () => Result | Promise<Result>): Promise<Result> {
    const turn = Promise.allSettled([this.#lastTurns.get(key)]).then(() => task());
    this.#lastTurns.set(key, turn);
    try {
      return await turn;
    } finally {
      if (this.#lastTurns.get(key) === turn) this.#lastTurns.delete(key);
    }
  }
}
