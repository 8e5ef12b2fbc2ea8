import type { HostConnection, SiteJSON } from "../types/SiteJSON.ts";

type ConnectedSite = Pick<SiteJSON, "hostConnections">;

export function getHostConnectionRemoteSite(site: ConnectedSite): HostConnection | undefined {
  return site.hostConnections?.[0];
}

export function getHostConnectionRemoteSiteId(site: ConnectedSite): string | undefined {
  return getHostConnectionRemoteSite(site)?.remoteSiteId;
}

/** Replaces the site's connection, or removes it without a `hostId`. Returns the members to store. */
export function updateHostConnection({
  site,
  ...connection
}: { site: ConnectedSite } & Partial<HostConnection>): Required<ConnectedSite> {
  const { hostId } = connection;
  const hostConnections = hostId ? [{ ...connection, hostId }] : null;
  site.hostConnections = hostConnections;
  return { hostConnections };
}

/** Points the site's connection at another remote site. */
export function updateHostConnectionRemoteSite(
  site: ConnectedSite,
  remoteSiteId?: string,
  remoteSiteEnv?: unknown,
): Required<ConnectedSite> {
  return updateHostConnection({ ...getHostConnectionRemoteSite(site), site, remoteSiteId, remoteSiteEnv });
}
