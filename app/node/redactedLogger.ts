import { filterErrorMessage } from "../shared/helpers/filterErrorMessage.ts";

const secretNames = /password|authorization|user-device-uuid|token|secret|(api|auth|private)[-_ ]?key/i;
const deepest = 10;

/**
 * Returns a copy of a log record without secrets. Members with names such as `password` lose their value, and private
 * folders and passwords are removed from all texts. Users send their logs to support.
 */
export function redactedLogger(record: object): Record<string, unknown> {
  return redact(record, []) as Record<string, unknown>;
}

/** Returns an error's members, including the message, stack and cause, which a plain copy would lose. */
export function errorMembers(error: Error): { message: string } {
  return Object.assign({}, error, { message: error.message, stack: error.stack, cause: error.cause });
}

function redact(value: unknown, outer: object[]): unknown {
  if (typeof value === "string") return filterErrorMessage(value);
  if (typeof value === "bigint") return value.toString();
  if (typeof value !== "object" || value === null) return value;
  if (outer.length === deepest || outer.includes(value)) return "[…]";

  const nested = [...outer, value];
  if (value instanceof Error) return redact(errorMembers(value), nested);
  if ("toJSON" in value && typeof value.toJSON === "function") return redact(value.toJSON(), nested);
  if (Array.isArray(value)) return value.map((element) => redact(element, nested));
  return Object.fromEntries(
    Object.entries(value).map(([name, member]) => [
      name,
      secretNames.test(name) ? "[REDACTED]" : redact(member, nested),
    ]),
  );
}
