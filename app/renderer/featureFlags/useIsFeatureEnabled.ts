import { useIsFeatureEnabledQuery } from "../graphql/operations.ts";
import { orvelClient } from "../graphql/orvelClient.ts";

/** False until the main process has answered, and when it can't. */
export function useIsFeatureEnabled(featureName: string): boolean {
  const { data } = useIsFeatureEnabledQuery({ client: orvelClient, variables: { featureName } });
  return data?.isFeatureEnabled ?? false;
}
