/** With which the SSH client ends when it has no connection, and rsync after it. */
const noConnectionCode = 255;

/**
 * Gives the client's last words when there is no connection. All else comes from the other machine, whose disk may be full, for
 * example. It may be megabytes, and the log has it already.
 */
export function findRefusal(code: number | null, complaints: string): string | undefined {
  return code === noConnectionCode ? complaints.slice(-1000) : undefined;
}
