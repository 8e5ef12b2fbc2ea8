/** Measures the phases of a long operation, so that the log shows which one is slow. */
export class Phases {
  readonly #phases: string[] = [];
  readonly #startMs: number;
  #lastMs: number;

  /** Times are measured from the start of the process, unless another time is given. */
  constructor(startMs = 0) {
    this.#startMs = startMs;
    this.#lastMs = startMs;
  }

  /** Ends a phase and names it. */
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
