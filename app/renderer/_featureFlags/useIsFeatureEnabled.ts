import { useIsFeatureEnabledQuery } from "../_graphql/operations.ts";
import { orvelClient } from "../_graphql/orvelClient.ts";

/**
 * Returns false until the main process has answered, and also if the request fails. For new screens: today's ask
 * `$featureFlags`.
 */
export function useIsFeatureEnabled(featureName: string): boolean {
  const { data } = useIsFeatureEnabledQuery({ client: orvelClient, variables: { featureName } });
  return data?.isFeatureEnabled ?? false;
}
