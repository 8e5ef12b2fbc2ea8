/** Measures a long work by its phases, so that a slow one is seen at once in the log. */
export class Phases {
  readonly #phases: string[] = [];
  readonly #startMs: number;
  #lastMs: number;

  /** Times count from the start of the process, unless another moment is given. */
  constructor(startMs = 0) {
    this.#startMs = startMs;
    this.#lastMs = startMs;
  }

  /** Names what happened since the last call. */
  done(name: string): void {
    const nowMs = performance.now();
    const tookMs = nowMs - this.#lastMs;
    this.#lastMs = nowMs;
    if (tookMs >= 1) this.#phases.push(`${name} ${Math.round(tookMs)}`);
  }

  toString(): string {
    return `${Math.round(this.#lastMs - this.#startMs)} ms (${this.#phases.join(", ")})`;
  }
}
