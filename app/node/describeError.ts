/** All that is known of a failure, for a dialog that its reader may send to the support. */
export function describeError(error: unknown): string {
  return error instanceof Error ? (error.stack ?? error.message) : String(error);
}
