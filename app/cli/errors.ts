import type { CliErrorDetails } from "../shared/cli/records.ts";
import { getAppName } from "./places.ts";

/** On this failure, commands start the application or read the saved sites. */
export class OrvelNotRunningError extends Error {
  override readonly name = "OrvelNotRunningError";

  constructor(message = `${getAppName()} is not running.`) {
    super(message);
  }
}

/** The application answered with a failure. */
export class CliCommandError extends Error {
  override readonly name = "CliCommandError";
  readonly details: Partial<CliErrorDetails> | undefined;

  constructor(message = "Unknown error from Orvel.", details?: Partial<CliErrorDetails>) {
    super(message);
    this.details = details;
  }
}
