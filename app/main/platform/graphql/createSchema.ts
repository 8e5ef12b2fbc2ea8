import { assertValidSchema, buildASTSchema, type DocumentNode, type GraphQLSchema, isObjectType } from "graphql";
import type { Logger } from "../../../shared/logging.ts";
import { gql } from "./gql.ts";
import type { Resolvers, SchemaFragment } from "./GraphQLService.ts";
import { mergeTypeDefs } from "./mergeTypeDefs.ts";

const baseTypeDefs = gql`
  type Query {
    "Placeholder field so the schema can be extended."
    _empty: String
  }

  type Mutation {
    "Placeholder field so the schema can be extended."
    _empty: String
  }

  type Subscription {
    "Placeholder field so the schema can be extended."
    _empty: String
  }
`;

/** Throws if the fragments contradict each other. If two fragments resolve the same field, the later one wins. */
export function createSchema(fragments: readonly SchemaFragment[], logger: Logger): GraphQLSchema {
  const typeDefs = fragments.map((fragment) => fragment.typeDefs).filter((each): each is DocumentNode => Boolean(each));
  const schema = buildASTSchema(mergeTypeDefs([baseTypeDefs, ...typeDefs]));
  assertValidSchema(schema);
  for (const { resolvers } of fragments) addResolvers(schema, resolvers ?? {}, logger);
  return schema;
}

function addResolvers(schema: GraphQLSchema, resolvers: Resolvers, logger: Logger): void {
  for (const [typeName, fieldResolvers] of Object.entries(resolvers)) {
    const type = schema.getType(typeName);
    const fields = isObjectType(type) ? type.getFields() : {};
    for (const [fieldName, resolver] of Object.entries(fieldResolvers)) {
      const field = fields[fieldName];
      if (field) Object.assign(field, typeof resolver === "function" ? { resolve: resolver } : resolver);
      else logger.warn(`The GraphQL schema has no field ${typeName}.${fieldName}, so its resolver is never asked.`);
    }
  }
}
