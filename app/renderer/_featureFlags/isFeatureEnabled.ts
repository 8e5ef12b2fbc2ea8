import { IsFeatureEnabledDocument } from "../_graphql/operations.ts";
import { orvelClient } from "../_graphql/orvelClient.ts";

/**
 * The first answer is cached, so the result stays the same as long as the window is open. For new code: today's asks
 * `$featureFlags`.
 */
export async function isFeatureEnabled(featureName: string): Promise<boolean> {
  const { data } = await orvelClient.query({ query: IsFeatureEnabledDocument, variables: { featureName } });
  return data?.isFeatureEnabled ?? false;
}
