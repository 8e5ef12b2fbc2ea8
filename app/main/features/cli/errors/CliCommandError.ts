/** A failure whose details reach the client. All other failures travel as their message alone. */
export class CliCommandError extends Error {
  override readonly name: string = "CliCommandError";
  readonly details: object | undefined;

  constructor(message: string, details?: object) {
    super(message);
    this.details = details;
  }
}
