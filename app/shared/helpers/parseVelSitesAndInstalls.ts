/** A site on Veltrane with its environments. */
interface VelRemoteSite {
  name: string;
  installs?: { name?: string }[] | null;
}

/** Returns the names that are already taken on Veltrane. */
export function parseVelSitesAndInstalls(sites: readonly VelRemoteSite[]): {
  remoteSites: string[];
  remoteInstalls: string[];
} {
  return {
    remoteSites: sites.map((site) => site.name),
    remoteInstalls: sites.flatMap((site) => site.installs?.flatMap(({ name }) => name ?? []) ?? []),
  };
}
