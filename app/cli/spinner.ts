/**
 * Shows one progress indicator at a time for the whole process. `resolveProgressMode` picks the
 * mode, `startProgress` creates a `Spinner` unless the mode is silent, and `stopProgress` removes
 * it. The animated form repaints one line on standard error; the static form prints its label as
 * an ordinary line on standard output.
 */
const repaintMs = 80;
const brailleFrames = "⠋⠙⠹⠸⠼⠴⠦⠧⠇⠏".split("");
const plainFrames = "|/-\\".split("");
/**
 * Clears the whole line, then moves the cursor to its first column.
 */
const eraseLine = "\u001B[2K\u001B[1G";

type ProgressMode = "animate" | "static" | "silent";

/** How to show that a command is at work. Standard output stays free for the result of `--json`. */
export function resolveProgressMode({ json, progress }: { json?: boolean; progress?: boolean }): ProgressMode {
  const canAnimate = process.stderr.isTTY && !process.env.CI;
  // JSON output is silent unless progress was asked for and can be animated. The static form would
  // put its label among the JSON on standard output.
  if (json) return progress && canAnimate ? "animate" : "silent";
  return canAnimate && progress !== false ? "animate" : "static";
}

/** 3723000 gives "1:02:03". */
export function formatElapsed(elapsedMs: number): string {
  const seconds = Math.floor(elapsedMs / 1000);
  const hours = Math.floor(seconds / 3600);
  const minutes = Math.floor(seconds / 60) % 60;
  const twoDigits = (value: number) => String(value).padStart(2, "0");
  // 61000 ms is 61 seconds, so 1 minute and 1 second: "1:01". Minutes are padded only when hours
  // precede them.
  return `${hours > 0 ? `${hours}:${twoDigits(minutes)}` : minutes}:${twoDigits(seconds % 60)}`;
}

/** Shows what a command is doing and for how long. */
class Spinner {
  readonly #isAnimated: boolean;
  readonly #startMs = performance.now();
  readonly #frames = process.env.NO_COLOR ? plainFrames : brailleFrames;
  #label: string;
  #paintCount = 0;
  #timer: NodeJS.Timeout | undefined;

  constructor(label: string, isAnimated: boolean) {
    this.#label = label;
    this.#isAnimated = isAnimated;
    this.#show();
    // `unref` keeps the timer from holding the process open once all else is done.
    if (isAnimated) this.#timer = setInterval(() => this.#show(), repaintMs).unref();
  }

  setLabel(label: string): void {
    this.#label = label;
    this.#show();
  }

  stop(): void {
    clearInterval(this.#timer);
    if (this.#isAnimated) process.stderr.write(eraseLine);
  }

  #show(): void {
    if (!this.#isAnimated) {
      process.stdout.write(`${this.#label}\n`);
      return;
    }
    // The remainder wraps the count: with 10 frames, paint 10 shows frame 0 again.
    const frame = this.#frames[this.#paintCount++ % this.#frames.length];
    const text = `${frame} ${this.#label} (${formatElapsed(performance.now() - this.#startMs)})`;
    // Only one line can be erased.
    process.stderr.write(eraseLine + text.slice(0, (process.stderr.columns || 80) - 1));
  }
}

let active: Spinner | undefined;

export function startProgress(label: string, mode: ProgressMode): void {
  // Stops an earlier spinner first, since its timer would otherwise go on painting the same line.
  stopProgress();
  if (mode !== "silent") active = new Spinner(label, mode === "animate");
}

export function setProgressLabel(label: string): void {
  // Does nothing while no spinner is active, as in silent mode.
  active?.setLabel(label);
}

/** Call this before printing anything else. */
export function stopProgress(): void {
  active?.stop();
  active = undefined;
}
