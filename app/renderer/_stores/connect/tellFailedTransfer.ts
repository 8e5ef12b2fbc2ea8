import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import type { HostId } from "../../../shared/constants/siteRecords.ts";
import { describeFailedTransfer } from "../../../shared/helpers/describeFailedTransfer.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { SiteBanner } from "../../../shared/types/SiteBanner.ts";
import { IpcAsyncError } from "../../_helpers/ipcAsync.ts";
import { onIPCEvent } from "../../_helpers/onIPCEvent.ts";

/**
 * For pushes and pulls that could not start. The main process itself tells of those that fail later. With `tryAgain`, the
 * banner has a button for it.
 */
export function tellFailedTransfer(
  siteId: string,
  hostId: HostId,
  direction: ConnectDirection,
  error: unknown,
  tryAgain?: () => void,
): void {
  const reason = error instanceof IpcAsyncError ? error.messageMain : (error as Error).message;
  sendIPCEvent("clearConnectBanners", siteId);
  const banner = describeFailedTransfer({ siteId, hostId, direction, reason: reason ?? "" });
  sendIPCEvent("showSiteBanner", { ...banner, ...(tryAgain && createButton(siteId, tryAgain)) });
  sendIPCEvent("getAttention");
}

/** Banners carry only data, so their buttons send events. */
function createButton(siteId: string, tryAgain: () => void): Partial<SiteBanner> {
  const event = `tryTransferAgain-${siteId}`;
  const stopListening = onIPCEvent(event, () => {
    stopListening();
    sendIPCEvent("clearConnectBanners", siteId);
    tryAgain();
  });
  return { buttonText: "Try again", buttonOnClickIPCEvent: event };
}
