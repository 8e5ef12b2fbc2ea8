import type { DocumentNode } from "graphql";
// Loading the whole package takes ten times as long, and every service with its own schema needs this.
import { parse } from "graphql/language/parser.js";

/** Parses a query or a part of a schema. Inserts documents in the template as their source text. */
export function gql(texts: TemplateStringsArray, ...values: (string | DocumentNode)[]): DocumentNode {
  const sources = values.map((value) => (typeof value === "string" ? value : (value.loc?.source.body ?? "")));
  return parse(String.raw({ raw: texts }, ...sources));
}
