import { stripAndTrimString } from "../../../../shared/helpers/remoteNames.ts";
import type { ConnectEnvironment } from "../../../_stores/connect/ConnectHostAdapterConfig.ts";

const suffixes = { production: "", staging: "stg", development: "dev" };

/** Suggests a name for the environment of a new site. */
export function getDefaultVelEnvName(siteName: string, environment: ConnectEnvironment, length = 14): string {
  return siteName && stripAndTrimString(siteName, length, suffixes[environment]);
}
