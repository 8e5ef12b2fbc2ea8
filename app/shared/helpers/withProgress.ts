export interface Progress {
  /** In bytes. */
  size: { transferred: number; total: number };
  /** From 0 to 1. */
  percent: number;
  /** In seconds. */
  time: { remaining: number };
}

/** Reported as the remaining time until the first data arrives. */
const UNKNOWN_REMAINING_SECONDS = 10_000;

export function remainingSeconds(transferred: number, total: number, startTime: number, now: number): number {
  const bytesPerMs = transferred / (now - startTime);
  return bytesPerMs ? Math.round((total - transferred) / bytesPerMs / 1000) : UNKNOWN_REMAINING_SECONDS;
}

/**
 * Makes a stream emit `progress` at most once every `wait` milliseconds. At the end, it emits `progress` once more, and
 * then `finish`. This call starts the stream, so the caller has to read or pipe it at once.
 */
export function withProgress<Stream extends NodeJS.ReadableStream>(
  stream: Stream,
  length: number,
  wait = 1000,
): Stream {
  const startTime = Date.now();
  let nextReportTime = startTime + wait;
  let transferred = 0;

  const report = (now: number) => {
    const progress: Progress = {
      size: { transferred, total: length },
      percent: transferred / length,
      time: { remaining: remainingSeconds(transferred, length, startTime, now) },
    };
    stream.emit("progress", progress);
  };
  stream.on("data", (chunk: Buffer | string) => {
    const now = Date.now();
    if (now > nextReportTime) {
      report(now);
      nextReportTime = now + wait;
    }
    transferred += chunk.length;
  });
  stream.once("end", () => {
    report(Date.now());
    stream.emit("finish");
  });
  return stream;
}
