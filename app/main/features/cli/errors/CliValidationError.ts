/*
 * A command error for refused input, whose details are required and have a fixed shape.
 */
import type { CliErrorDetails } from "../../../../shared/cli/records.ts";
import { CliCommandError } from "./CliCommandError.ts";

export class CliValidationError extends CliCommandError {
  override readonly name = "CliValidationError";

  constructor(message: string, details: CliErrorDetails) {
    super(message, details);
  }
}
