const units = [
  [31_557_600, "yr"],
  [2_629_800, "mo"],
  [604_800, "wk"],
  [86_400, "d"],
  [3600, "hr"],
  [60, "min"],
  [1, "sec"],
] as const;

/** Returns a text such as "3 hr". */
export function formatAge(timestamp: number, now: number): string {
  // Clocks are put back now and then.
  const seconds = Math.max(1, (now - timestamp) / 1000);
  const [length, name] = units.find(([length]) => seconds >= length)!;
  return `${Math.floor(seconds / length)} ${name}`;
}
