/** Compares an operation of the application with the same work done by hand. */
export interface Measurement {
  name: string;
  unit: string;
  /** The highest allowed ratio of `ours` to `bare`. */
  limit: number;
  /** The highest allowed difference, for work whose fixed part weighs more the faster the machine is. */
  largestDifference?: number;
  measure: () => Promise<{ ours: number; bare: number }>;
}

export function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}

export async function timed(task: () => unknown): Promise<number> {
  const startMs = performance.now();
  await task();
  return performance.now() - startMs;
}

/** Takes turns, so that both run under the same conditions. The first turn fills the caches and doesn't count. */
export async function compareByTurns(
  runs: number,
  measureOurs: () => Promise<number>,
  measureBare: () => Promise<number>,
): Promise<{ ours: number; bare: number }> {
  const times = { ours: [] as number[], bare: [] as number[] };
  for (let run = 0; run <= runs; run++) {
    times.bare.push(await measureBare());
    times.ours.push(await measureOurs());
  }
  return { ours: median(times.ours.slice(1)), bare: median(times.bare.slice(1)) };
}
