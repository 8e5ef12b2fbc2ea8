import { buildASTSchema, concatAST, type DocumentNode, graphql } from "graphql";
import { expect, test } from "vitest";
import { gql } from "../graphql/gql.ts";
import type { Resolvers } from "../graphql/GraphQLService.ts";
import type { Services } from "../../start/Services.ts";
import { FeatureFlagService } from "./FeatureFlagService.ts";

test("a flag is what the user's record says, else its default, else off; windows and queries learn the same", async () => {
  let stored: object = { requireAccountForLiveLinks: false, brandNew: true };
  const userData = { get: () => stored } as unknown as Services["userData"];
  const requests: Record<string, (...args: unknown[]) => unknown> = {};
  const addIpcAsyncListener = ((channel: string, handler: () => unknown) => {
    requests[channel] = handler;
  }) as Services["addIpcAsyncListener"];
  let served: { typeDefs: DocumentNode; resolvers: Resolvers } | undefined;
  const registerGraphQLService = (_id: string, typeDefs: DocumentNode, resolvers: Resolvers) => {
    served = { typeDefs, resolvers };
  };
  new FeatureFlagService({
    userData,
    addIpcAsyncListener,
    graphql: { registerGraphQLService } as unknown as Services["graphql"],
  }).listen();

  const flags = {
    dezorOzizGlobalPreference: true,
    requireAccountForLiveLinks: false,
    orvelAccountsWelcomeScreen: true,
    brandNew: true,
  };
  expect(requests.getFeaturesArray!()).toEqual(flags);
  const names = ["requireAccountForLiveLinks", "orvelAccountsWelcomeScreen", "brandNew", "unknown", "toString"];
  expect(names.map((name) => requests.isFeatureEnabled!(name))).toEqual([false, true, true, false, false]);

  const { isFeatureEnabled, getFeaturesArray } = served!.resolvers.Query as Record<
    string,
    (...args: unknown[]) => unknown
  >;
  const answer = await graphql({
    schema: buildASTSchema(
      concatAST([
        gql`
          type Query {
            _empty: String
          }
        `,
        served!.typeDefs,
      ]),
    ),
    source: '{ isFeatureEnabled(featureName: "brandNew") getFeaturesArray }',
    rootValue: { isFeatureEnabled: (args: object) => isFeatureEnabled!(null, args), getFeaturesArray },
  });
  expect(answer).toEqual({ data: { isFeatureEnabled: true, getFeaturesArray: flags } });

  stored = {};
  expect(requests.isFeatureEnabled!("requireAccountForLiveLinks")).toBe(true);
});
