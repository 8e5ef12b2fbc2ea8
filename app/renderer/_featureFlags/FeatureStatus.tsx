import type { ReactNode } from "react";
import { useIsFeatureEnabledQuery } from "../_graphql/operations.ts";
import { orvelClient } from "../_graphql/orvelClient.ts";

interface FeatureStatusProps {
  featureName?: string;
  /** Called with undefined until the main process has answered. */
  children?: (status: { isFeatureEnabled: boolean | null } | undefined) => ReactNode;
}

/** Renders content that depends on a feature. For new screens: today's don't need it. */
export function FeatureStatus({ featureName = "", children }: FeatureStatusProps) {
  const { data } = useIsFeatureEnabledQuery({ client: orvelClient, variables: { featureName } });
  return children?.(data);
}
