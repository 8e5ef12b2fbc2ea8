/*
 * Checks that `gql` pastes strings as they are and documents as their source text, by printing
 * what it has parsed.
 */
import { print } from "graphql";
import { expect, test } from "vitest";
import { gql } from "./gql.ts";

test("texts and documents can be put into a query", () => {
  const fragment = gql`
    fragment Names on Site {
      name
    }
  `;
  const query = gql`
    {
      ${"sites"} {
        ...Names
      }
    }
    ${fragment}
  `;
  expect(print(query)).toBe("{\n  sites {\n    ...Names\n  }\n}\n\nfragment Names on Site {\n  name\n}");
});
