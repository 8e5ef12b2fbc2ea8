import { timingSafeEqual } from "node:crypto";

/** Takes the same time wherever the texts differ, so that nobody can guess a secret piece by piece. */
export function isSameSecret(given: string, expected: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(expected)];
  return a.length === b.length && timingSafeEqual(a, b);
}
