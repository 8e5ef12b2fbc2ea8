import { describeReason } from "../../../node/describeReason.ts";

/** A slip in a configuration template, which people can edit. */
export class TemplateError extends Error {
  override readonly name = "TemplateError";

  constructor(path: string, text: string, cause: unknown) {
    // The parser also lists all that it would have accepted.
    const reason = describeReason(cause).replace(/\nExpecting .*/, "");
    const line = findLine(text, reason);
    super(`${path}${line ? `, line ${line}` : ""}: ${reason}`, { cause });
  }
}

/** Some reasons end with line and column, some begin with the line, and some only name what is wrong. */
function findLine(text: string, reason: string): number | undefined {
  const [, told] = /on line (\d+)|- (\d+):\d+$/.exec(reason)?.filter(Boolean) ?? [];
  if (told) return Number(told);
  const [, name] = /"(.+)"/.exec(reason) ?? [];
  const index = name ? text.split("\n").findIndex((line) => line.includes(name)) : -1;
  return index === -1 ? undefined : index + 1;
}
