import type { HostId } from "../../../shared/constants/siteRecords.ts";

/** Names an account that a signed-in user can use. On Veltrane, one user can have several. */
export const getHostUserAccountId = (hostId?: HostId, userId?: string, accountId?: string): string | undefined =>
  hostId && userId && accountId ? `${hostId}:${userId}:${accountId}` : undefined;
