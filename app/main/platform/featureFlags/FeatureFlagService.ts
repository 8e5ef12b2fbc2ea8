import { FEATURE_DEFINITIONS } from "../../../shared/constants/features.ts";
import { gql } from "../graphql/gql.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";

const typeDefs = gql`
  scalar JSON

  extend type Query {
    isFeatureEnabled(featureName: String!): Boolean
    getFeaturesArray: JSON
  }
`;

type Collaborators = Pick<PlatformFloor, "userData" | "addIpcAsyncListener"> & Partial<Pick<PlatformFloor, "graphql">>;

/** Tells which features are on. The user-data record `features`, which is edited by hand, overrides the defaults. */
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

  /** Unknown features are off. */
  isFeatureEnabled(featureName: string): boolean {
    const features = this.getFeaturesArray();
    return Object.hasOwn(features, featureName) && features[featureName]!;
  }

  /** Returns an object by feature name. It is not an array, but add-ons use this method by its old name. */
  getFeaturesArray(): Record<string, boolean> {
    return { ...FEATURE_DEFINITIONS, ...this.#services.userData.get<Record<string, boolean>>("features", {}) };
  }
}
