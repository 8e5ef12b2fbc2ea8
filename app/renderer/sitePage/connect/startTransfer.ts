import { when } from "mobx";
import { ANALYTICS_LOCATION } from "../../../shared/analytics/analyticsLocation.ts";
import { ConnectDirection } from "../../../shared/constants/connect.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { HostConnection } from "../../../shared/types/SiteJSON.ts";
import type { SyncInstructions } from "../../../shared/types/ConnectManifest.ts";
import { handleStartSite } from "../../_actions/handleStartSite.ts";
import { onIPCEvent } from "../../_helpers/onIPCEvent.ts";
import type { ConnectEnvironment, ConnectHostAdapterConfig } from "../../_stores/connect/ConnectHostAdapterConfig.ts";
import type { RemoteSite } from "../../_stores/connect/ConnectHostAdapterRemoteSiteBase.ts";
import { tellFailedTransfer } from "../../_stores/connect/tellFailedTransfer.ts";
import type { SiteStore } from "../../_stores/SiteStore.ts";
import { isStopped } from "./isStopped.ts";
import { waitWith } from "./waitingTransfers.ts";

export interface Transfer {
  $site: SiteStore;
  hostAdapter: ConnectHostAdapterConfig;
  direction: ConnectDirection;
  remoteSite: RemoteSite;
  connectEnvironment: ConnectEnvironment;
  includeFiles: boolean;
  includeDatabase: boolean;
  /** If only some files go: those that were ticked at the click. The list may show another site's files later. */
  chosenFiles:
    | { syncInstructions: SyncInstructions; forceSyncAllFiles: boolean; manifestRequestToken: string | number }
    | undefined;
  /** The choices, for the next time. */
  connection: HostConnection;
}

const WAIT_LIMIT_MS = 5 * 60_000;

/** Pushes or pulls as soon as the site runs. Never fails: people learn on the site's page how it has ended. */
export async function startTransfer(transfer: Transfer, waitLimitMs = WAIT_LIMIT_MS): Promise<void> {
  const { $site, hostAdapter, direction, connection } = transfer;
  // The banners of the last transfer would seem to be about this one.
  sendIPCEvent("clearConnectBanners", $site.id);
  try {
    await waitWith($site.id, { hostId: hostAdapter.id, direction }, async () => {
      await $site.saveToDisk($site.updateHostConnection(connection));
      await waitUntilRunning($site, waitLimitMs);
      await beginWork(transfer);
    });
  } catch (error) {
    tellFailedTransfer($site.id, hostAdapter.id, direction, error);
  }
}

/** Whoever starts the site much later no longer expects a push, so the wait ends with the start. */
async function waitUntilRunning($site: SiteStore, limitMs: number): Promise<void> {
  const limit = { signal: AbortSignal.timeout(limitMs) };
  try {
    if (isStopped($site.siteStatus)) {
      const started = handleStartSite($site, ANALYTICS_LOCATION.CONNECT_PUSH_PULL);
      await Promise.race([started, when(() => !isStopped($site.siteStatus), limit)]);
    }
    await when(() => $site.siteRunning || isStopped($site.siteStatus), limit);
  } catch (error) {
    throw new Error(`"${$site.name}" took too long to start. Nothing has been transferred.`, { cause: error });
  }
  if (!$site.siteRunning) throw new Error(`"${$site.name}" did not start. Nothing has been transferred.`);
}

/** The platform may take long to answer. Afterwards, the site shows that it is at work, or a banner why it isn't. */
async function beginWork(transfer: Transfer): Promise<void> {
  const { $site } = transfer;
  const { promise, resolve } = Promise.withResolvers<void>();
  const endings = [
    when(() => !$site.siteRunning, resolve),
    onIPCEvent("showSiteBanner", ({ siteID }) => {
      if (siteID === $site.id) resolve();
    }),
  ];
  try {
    begin(transfer);
    await promise;
  } finally {
    for (const end of endings) end();
  }
}

function begin({ $site, hostAdapter, direction, remoteSite, connectEnvironment, ...content }: Transfer): void {
  const { includeFiles, includeDatabase, chosenFiles } = content;
  const isPull = direction === ConnectDirection.PULL;
  const options = { $site, remoteSite, connectEnvironment, skipHostConnectionUpdate: true };
  if (!includeFiles) {
    if (isPull) hostAdapter.pullDb(options);
    else hostAdapter.pushDb(options);
  } else if (chosenFiles) {
    hostAdapter.syncFromDezorOziz(
      $site,
      remoteSite,
      direction,
      includeDatabase,
      connectEnvironment,
      chosenFiles.forceSyncAllFiles,
      chosenFiles.syncInstructions,
      chosenFiles.manifestRequestToken,
    );
  } else if (isPull) hostAdapter.pullSite({ ...options, includeDatabase });
  else hostAdapter.pushSite({ ...options, includeDatabase });
}
