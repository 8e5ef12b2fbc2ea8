import type { DocumentNode } from "graphql";
// The whole package takes ten times as long to load, and every service with a schema of its own needs this.
import { parse } from "graphql/language/parser.js";

/** Parses a query or a part of a schema. A document that is put into the text stands there as it was written. */
export function gql(texts: TemplateStringsArray, ...values: (string | DocumentNode)[]): DocumentNode {
  const sources = values.map((value) => (typeof value === "string" ? value : (value.loc?.source.body ?? "")));
  return parse(String.raw({ raw: texts }, ...sources));
}
