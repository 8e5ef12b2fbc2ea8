/** One road of the application beside the same work done by hand. */
export interface Measurement {
  name: string;
  unit: string;
  /** How many times the bare work ours may take. */
  limit: number;
  measure: () => Promise<{ ours: number; bare: number }>;
}

export function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}
