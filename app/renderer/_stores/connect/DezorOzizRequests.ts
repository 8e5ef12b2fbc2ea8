/*
 * Sends the questions that come before a transfer to the main process: how the files of the two
 * sides differ, and whether Tarnwell could run the local WordPress. The comparison takes a
 * different channel for each platform, with its own order of arguments. The WordPress check
 * doesn't look at the host or the direction itself, so callers have to ask needsWordPressCheck
 * first.
 */
import { coerce, lt } from "semver";
import { ConnectDirection } from "../../../shared/constants/connect.ts";
import { HostId } from "../../../shared/constants/siteRecords.ts";
import { connectFindClosestTarnwellWP } from "../../../shared/helpers/connectFindClosestTarnwellWP.ts";
import type { ConnectManifestReply } from "../../../shared/types/ConnectManifest.ts";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import type { SiteStore } from "../SiteStore.ts";
import type { ConnectEnvironment } from "./ConnectHostAdapterConfig.ts";
import type { RemoteSite } from "./ConnectHostAdapterRemoteSiteBase.ts";
import type { ConnectHostAdapterTarnwellRemoteSite } from "./ConnectHostAdapterTarnwellRemoteSite.tsx";
import { ConnectHostAdapterVelHostConfig } from "./ConnectHostAdapterVelHostConfig.tsx";
import type { ConnectHostAdapterVelRemoteSite } from "./ConnectHostAdapterVelRemoteSite.tsx";

/** The two sides whose files are compared. */
export interface ComparedSites {
  connectDirection: ConnectDirection;
  $site: SiteStore;
  hostId: HostId;
  remoteSite: RemoteSite;
  environment: ConnectEnvironment;
}

/** Asks how the files of the two sides differ. */
export async function requestManifest(
  { connectDirection, $site, hostId, remoteSite, environment }: ComparedSites,
  manifestRequestToken: number,
  fullSync: boolean,
): Promise<ConnectManifestReply> {
  if (hostId === HostId.TARNWELL) {
    // Checked before anything is sent, and it also narrows the type to the environments that the
    // channel is called with.
    if (environment === "development") throw new Error("Tarnwell has no development environments.");
    return await ipcAsync(
      "manifestService:create",
      manifestRequestToken,
      connectDirection,
      remoteSite.id,
      environment,
      $site.id,
      fullSync,
    );
  }
  // Veltrane is asked about an install instead of an environment, so the environment has to be
  // resolved to one first. If that fails, no comparison is started.
  const { install, primaryDomain } = await ConnectHostAdapterVelHostConfig.getInstallDetails(
    remoteSite as ConnectHostAdapterVelRemoteSite,
    environment,
  );
  return await ipcAsync(
    "connectManifestVelService:create",
    manifestRequestToken,
    connectDirection,
    $site.id,
    fullSync,
    remoteSite.id,
    install.name,
    install.id,
    primaryDomain,
  );
}

/** Only Tarnwell can't take every version of WordPress. */
export const needsWordPressCheck = ({ connectDirection, hostId }: Pick<ComparedSites, "connectDirection" | "hostId">) =>
  hostId === HostId.TARNWELL && connectDirection === ConnectDirection.PUSH;

/** Finds out why Tarnwell could not run the local site's WordPress. Gives nothing if it can. */
export async function findWordPressProblem({
  $site,
  remoteSite,
}: Pick<ComparedSites, "$site" | "remoteSite">): Promise<string | undefined> {
  // Neither answer depends on the other, so both are requested at once. If one fails, the whole
  // check fails.
  const [offered, installed] = await Promise.all([
    ipcAsync("tarnwellAPI:listWPVersions"),
    ipcAsync("wpCli:getWpVersion", { id: $site.id }),
  ]);
  // Fills up short versions so that they can be compared: "6.4" becomes 6.4.0. Something without a
  // number in it gives null.
  const local = coerce(installed);
  const remote = coerce((remoteSite as ConnectHostAdapterTarnwellRemoteSite).remoteSite.wordpress?.version);
  // An unknown version is an error and not a problem code, since returning undefined would mean
  // that the push may go ahead.
  if (!installed || !local || !remote) throw new Error("The versions of WordPress could not be compared.");
  // This comes first: local 6.3 against remote 6.4 asks for an update, whether or not the platform
  // offers 6.3. Equal versions pass.
  if (lt(local, remote)) return "wordpress-update-local";
  const supported = offered.map(({ id, full_version }) => ({ id: String(id), full_version }));
  // Takes the version as it was reported, not the filled-up one.
  return connectFindClosestTarnwellWP(installed, supported) ? undefined : "wordpress-unsupported";
}
