/** A failure whose details are sent to the client. Of other failures the client gets only the reason. */
export class CliCommandError extends Error {
  override readonly name: string = "CliCommandError";
  readonly details: object | undefined;

  constructor(message: string, details?: object) {
    super(message);
    this.details = details;
  }
}
