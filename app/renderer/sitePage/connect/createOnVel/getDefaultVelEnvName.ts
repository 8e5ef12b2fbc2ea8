import type { ConnectEnvironment } from "../../../_stores/connect/ConnectHostAdapterConfig.ts";

const suffixes = { production: "", staging: "stg", development: "dev" };

/** Suggests a name for the environment of a new site. */
export function getDefaultVelEnvName(siteName: string, environment: ConnectEnvironment, length = 14): string {
  if (!siteName) return "";
  const suffix = suffixes[environment];
  return siteName.replace(/[^a-z0-9]/gi, "").slice(0, length - suffix.length) + suffix;
}
