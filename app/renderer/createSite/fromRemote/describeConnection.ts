import type { HostConnection } from "../../../shared/types/SiteJSON.ts";
import type { ConnectEnvironment } from "../../_stores/connect/ConnectHostAdapterConfig.ts";
import type { RemoteSite } from "../../_stores/connect/ConnectHostAdapterRemoteSiteBase.ts";

export function describeConnection(
  { accountId, id, meta }: RemoteSite,
  remoteSiteEnv: ConnectEnvironment,
): HostConnection {
  return { ...meta.user, ...(accountId && { accountId }), remoteSiteId: id, remoteSiteEnv };
}
