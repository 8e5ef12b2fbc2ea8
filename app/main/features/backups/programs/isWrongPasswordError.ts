/** Whether restic has refused the password. Callers wrap its failure in their own. */
export function isWrongPasswordError(error: unknown): boolean {
  for (let failure = error; typeof failure === "object" && failure !== null; failure = (failure as Error).cause) {
    if ((failure as { code?: unknown }).code === 12) return true;
  }
  return false;
}
