import { timingSafeEqual } from "node:crypto";

/** Takes the same time wherever the two differ, so that a secret can't be guessed piece by piece. */
export function isSameSecret(given: string, expected: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(expected)];
  return a.length === b.length && timingSafeEqual(a, b);
}
