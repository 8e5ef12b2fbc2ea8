/** Whether a token ends within the margin from now. One without a known end counts as expired. */
export function isTokenExpired(expiresAtMs: number | null | undefined, marginSeconds: number): boolean {
  return !expiresAtMs || Date.now() + marginSeconds * 1000 >= expiresAtMs;
}
