import type { CAPI_SITE_ERRORS } from "../../../../shared/constants/hostingErrors.ts";
import type { NameProblems } from "./findNameProblems.ts";

/** Says in our words why the hosting API has refused something. Several codes may have the same text. */
export function parseCapiErrors(table: typeof CAPI_SITE_ERRORS, status: number, errors: unknown): NameProblems {
  const texts = table[status];
  const problems: Record<string, string> = {};
  for (const { code } of readErrors(errors)) {
    const text = (code && texts?.[code]) || texts?.default || table.default;
    if (!Object.values(problems).some((known) => known.includes(text))) problems[code || "default"] = text;
  }
  return problems;
}

const readErrors = (errors: unknown) =>
  (Array.isArray(errors) && errors.length > 0 ? errors : [{}]) as readonly { code?: string }[];
