import { FEATURE_DEFINITIONS } from "../../../shared/constants/features.ts";
import { gql } from "../graphql/gql.ts";
import type { Services } from "../serviceContainer/Services.ts";

const typeDefs = gql`
  scalar JSON

  extend type Query {
    isFeatureEnabled(featureName: String!): Boolean
    getFeaturesArray: JSON
  }
`;

type Collaborators = Pick<Services, "userData" | "addIpcAsyncListener"> & Partial<Pick<Services, "graphql">>;

/** Tells which features are on. The record `features`, written by hand, has the last word. */
export class FeatureFlagService {
  readonly #services: Collaborators;

  constructor(services: Collaborators) {
    this.#services = services;
  }

  listen(): void {
    const { addIpcAsyncListener, graphql } = this.#services;
    addIpcAsyncListener("isFeatureEnabled", (featureName) => this.isFeatureEnabled(featureName));
    addIpcAsyncListener("getFeaturesArray", () => this.getFeaturesArray());
    graphql?.registerGraphQLService("FeatureFlagService", typeDefs, {
      Query: {
        isFeatureEnabled: (_parent: unknown, { featureName }: { featureName: string }) =>
          this.isFeatureEnabled(featureName),
        getFeaturesArray: () => this.getFeaturesArray(),
      },
    });
  }

  /** A feature that nobody knows is off. */
  isFeatureEnabled(featureName: string): boolean {
    const features = this.getFeaturesArray();
    return Object.hasOwn(features, featureName) && features[featureName]!;
  }

  /** By name; a record in spite of what add-ons know it as. */
  getFeaturesArray(): Record<string, boolean> {
    return { ...FEATURE_DEFINITIONS, ...this.#services.userData.get<Record<string, boolean>>("features", {}) };
  }
}
