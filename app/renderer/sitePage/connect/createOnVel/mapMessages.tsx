import type { NameProblems } from "./findNameProblems.ts";

/** Each message on a line of its own. Nothing if there are none, so that a field shows its help text instead. */
export function mapMessages(messages: NameProblems = {}) {
  const lines = Object.entries(messages).map(([code, text]) => <div key={code}>{text}</div>);
  return lines.length > 0 ? lines : undefined;
}
