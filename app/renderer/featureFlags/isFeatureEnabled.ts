import { IsFeatureEnabledDocument } from "../graphql/operations.ts";
import { orvelClient } from "../graphql/orvelClient.ts";

/** Stays as it was when this window first asked for the feature. */
export async function isFeatureEnabled(featureName: string): Promise<boolean> {
  const { data } = await orvelClient.query({ query: IsFeatureEnabledDocument, variables: { featureName } });
  return data?.isFeatureEnabled ?? false;
}
