import type { DocumentNode, GraphQLSchema } from "graphql";
import type * as GraphqlJit from "graphql-jit";
import { expect, test, vi } from "vitest";
import type { Logger } from "../../../shared/logging.ts";
import { createSchema } from "./createSchema.ts";
import { gql } from "./gql.ts";
import { GraphQLEngine } from "./GraphQLEngine.ts";

const answerCompiled = vi.hoisted(() => vi.fn<() => void>());
vi.mock("graphql-jit", async (importOriginal) => {
  const original = await importOriginal<typeof GraphqlJit>();
  const compileQuery = (schema: GraphQLSchema, document: DocumentNode) => {
    const compiled = original.compileQuery(schema, document) as GraphqlJit.CompiledQuery;
    const query: GraphqlJit.CompiledQuery["query"] = (...request) => {
      answerCompiled();
      return compiled.query(...request);
    };
    return { ...compiled, query };
  };
  return { ...original, compileQuery };
});

const typeDefs = gql`
  enum Grain {
    rye
    oat
  }
  type Bread {
    name: String!
    grain: Grain
    notes: [String!]
    price(currency: String = "€"): String
  }
  extend type Query {
    breads(atMost: Int): [Bread]
  }
`;

test("a query that takes long is answered in the same way when it comes again, only faster", async () => {
  const warn = vi.fn<(message: string) => void>();
  const logger = { warn } as unknown as Logger;
  const bread = { name: "Rye", grain: "rye", notes: ["dark"], cost: 3 };
  const breads = [bread, { ...bread, name: null }, { ...bread, grain: "wheat", notes: [null], cost: undefined }, null];
  const resolvers = {
    Query: {
      breads: (_parent: unknown, { atMost }: { atMost?: number }) => {
        for (const endMs = performance.now() + 5; performance.now() < endMs;);
        return breads.slice(0, atMost);
      },
    },
    Bread: {
      price: async ({ cost }: { cost?: number }, { currency }: { currency: string }) => {
        if (!cost) throw new Error("It has no price.");
        return `${cost} ${currency}`;
      },
    },
  };
  const engine = new GraphQLEngine(createSchema([{ typeDefs, resolvers }], logger), logger);
  const query = `query ($atMost: Int) { breads(atMost: $atMost) { name kind: grain notes price ...More } }
    fragment More on Bread { dollars: price(currency: "$") }`;
  const ask = async (variables?: object) =>
    JSON.parse(JSON.stringify(await engine.run({ query, variables: { ...variables } }))) as { errors: object[] };

  const first = await ask();
  const firstWarnings = warn.mock.calls.map(([message]) => message).toSorted();
  expect(first).toMatchObject({ data: { breads: [{ kind: "rye", price: "3 €", dollars: "3 $" }, null, {}, null] } });
  expect(firstWarnings).toContain("breads.2.price failed: It has no price.");

  // The query is compiled in the background.
  await vi.waitFor(async () => {
    warn.mockClear();
    const next = await ask();
    expect({ ...next, errors: new Set(next.errors) }).toEqual({ ...first, errors: new Set(first.errors) });
    expect(warn.mock.calls.map(([message]) => message).toSorted()).toEqual(firstWarnings);
    expect(answerCompiled).toHaveBeenCalled();
  }, 20_000);
  expect(await ask({ atMost: 1 })).toEqual({ data: { breads: [expect.objectContaining({ name: "Rye" })] } });
  const { errors } = await engine.run({ query, operationName: "Bake" });
  expect(errors).toMatchObject([{ message: 'Unknown operation named "Bake".' }]);
});
