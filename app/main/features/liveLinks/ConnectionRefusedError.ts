/** The relay does not want the tunnel, and will not want it the next time either. */
export class ConnectionRefusedError extends Error {
  override readonly name = "ConnectionRefusedError";
}
