/** Whether a token expires within the margin from now. A token without a known expiry time counts as expired. */
export function isTokenExpired(expiresAtMs: number | null | undefined, marginSeconds: number): boolean {
  return !expiresAtMs || Date.now() + marginSeconds * 1000 >= expiresAtMs;
}
