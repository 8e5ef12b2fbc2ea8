/** Calls a function at an interval, without waiting for the previous call to finish. */
export class PollingTimer {
  #startMs: number | undefined;
  #elapsedMs: number | undefined;
  #ticks: NodeJS.Timeout | undefined;

  /** After the timeout, there is one more call, so that the callback can notice that time is up. */
  start(callback: () => unknown, intervalMs: number, timeoutMs?: number): void {
    const startMs = Date.now();
    this.#startMs = startMs;
    this.#elapsedMs = undefined;
    this.#ticks = setInterval(() => {
      if (timeoutMs && startMs + timeoutMs <= Date.now()) this.stop();
      callback();
    }, intervalMs);
  }

  stop(): void {
    clearInterval(this.#ticks);
    this.#elapsedMs = this.#sinceStart();
  }

  /** Returns the milliseconds until the stop, or until now while running. Undefined before the start. */
  getElapsedTime(): number | undefined {
    return this.#elapsedMs ?? this.#sinceStart();
  }

  #sinceStart(): number | undefined {
    return this.#startMs === undefined ? undefined : Date.now() - this.#startMs;
  }
}
