import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";

/** Adds a push or pull that has succeeded to the site's history. What was transferred stays so without the entry. */
export async function saveConnectEvent(
  siteId: string,
  direction: ConnectDirection,
  environment: string | undefined,
  remoteInstallName: string,
): Promise<void> {
  const event = { timestamp: Date.now(), direction, environment, remoteInstallName };
  await ipcAsync("connectHistoryService:saveEvent", siteId, event).catch(reportError);
}
