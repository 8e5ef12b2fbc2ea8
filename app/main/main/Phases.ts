/** Measures the start by its phases, so that a slow one is seen at once in the log. */
export class Phases {
  readonly #phases: string[] = [];
  #lastMs = 0;

  /** Names what happened since the last call. Times count from the start of the process. */
  done(name: string): void {
    const nowMs = performance.now();
    const tookMs = nowMs - this.#lastMs;
    this.#lastMs = nowMs;
    if (tookMs >= 1) this.#phases.push(`${name} ${Math.round(tookMs)}`);
  }

  toString(): string {
    return `${Math.round(this.#lastMs)} ms (${this.#phases.join(", ")})`;
  }
}
