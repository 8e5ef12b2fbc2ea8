import { expect, test, vi } from "vitest";
import type { Logger } from "../../../shared/logging.ts";
import { createSchema } from "./createSchema.ts";
import { gql } from "./gql.ts";
import { GraphQLEngine } from "./GraphQLEngine.ts";
import type { SchemaFragment } from "./GraphQLService.ts";

const warn = vi.fn<(message: string) => void>();
const logger = { warn } as unknown as Logger;
const ask = (fragments: SchemaFragment[], query: string) =>
  new GraphQLEngine(createSchema(fragments, logger), logger).run({ query });

test("services extend each other's types in any order, and may declare the same", async () => {
  const clock = {
    typeDefs: gql`
      scalar JSON
      extend type Place {
        time: JSON
      }
    `,
    resolvers: { Place: { time: () => ({ hour: 12 }), name: () => "replaced" } },
  };
  const map = {
    typeDefs: gql`
      scalar JSON
      enum Side {
        east
      }
      type Place {
        name: String
      }
      extend type Query {
        place(side: Side): Place
      }
    `,
    resolvers: { Query: { place: () => ({}) }, Place: { name: () => "Oslo" } },
  };
  const compass = {
    typeDefs: gql`
      enum Side {
        east
        west
      }
      extend type Query {
        place(side: Side, isFar: Boolean): Place
      }
    `,
    resolvers: null,
  };
  const { data } = await ask([clock, map, compass, {}], "{ place(side: west, isFar: true) { name time } _empty }");
  expect(data).toEqual({ place: { name: "Oslo", time: { hour: 12 } }, _empty: null });
  expect(warn).not.toHaveBeenCalled();
});

test.each([
  [
    gql`
      type Query {
        _empty: Int
      }
    `,
    "Query._empty twice, as String and as Int",
  ],
  [
    gql`
      enum Query {
        east
      }
    `,
    "Query twice, as Object and as Enum",
  ],
  [
    gql`
      extend type Place {
        name: String
      }
    `,
    'Cannot extend type "Place"',
  ],
  [
    gql`
      extend type Query {
        place: Place
      }
    `,
    'Unknown type "Place"',
  ],
])("fragment %# is refused", (typeDefs, message) => {
  expect(() => createSchema([{ typeDefs }], logger)).toThrow(message);
});

test("a resolver without a field is named, and the others work", async () => {
  const resolvers = { Query: { _empty: () => "full", emty: () => "" }, Plase: { name: () => "" } };
  expect(await ask([{ resolvers }], "{ _empty }")).toEqual({ data: { _empty: "full" } });
  expect(warn.mock.calls.map(([message]) => /no field (\S+),/.exec(message)?.[1])).toEqual([
    "Query.emty",
    "Plase.name",
  ]);
});
