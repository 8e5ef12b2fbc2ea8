import { ConnectDirection } from "../../../shared/constants/connect.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import { orvelHistory } from "../../_helpers/orvelHistory.ts";
import type { ConnectEnvironment } from "../../_stores/connect/ConnectHostAdapterConfig.ts";
import type { ConnectStore } from "../../_stores/connect/ConnectStore.ts";
import { tellFailedTransfer } from "../../_stores/connect/tellFailedTransfer.ts";
import type { SiteStore } from "../../_stores/SiteStore.ts";
import { getDrawerPath } from "../connect/useConnectDrawer.ts";

/** Pulls all that an empty site was made for. Never fails: people learn on the site's page how it has ended. */
export async function pullFirstTime($site: SiteStore, { $remoteSites }: ConnectStore): Promise<void> {
  const { hostAdapter, $user } = $site.$connect;
  if (!hostAdapter || !$user) {
    // In the drawer, people can sign in.
    orvelHistory.push(getDrawerPath(`/main/site-info/${$site.id}`, ConnectDirection.PULL));
    return;
  }
  sendIPCEvent("clearConnectBanners", $site.id);
  try {
    const remoteSite = await $site.$connect.waitFor($remoteSites.$site.requestRemoteSiteForConnection($site));
    const environment = $site.siteDataRemoteSiteEnv as ConnectEnvironment;
    hostAdapter.pullSiteNew($site.siteData.toJSON(), remoteSite, environment, true);
  } catch (error) {
    tellFailedTransfer($site.id, hostAdapter.id, ConnectDirection.PULL, error);
  }
}
