import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import type { HostId } from "../../../shared/constants/siteRecords.ts";
import { describeFailedTransfer } from "../../../shared/helpers/describeFailedTransfer.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import { IpcAsyncError } from "../../_helpers/ipcAsync.ts";

/** For pushes and pulls that could not start. The main process itself tells of those that fail later. */
export function tellFailedTransfer(siteId: string, hostId: HostId, direction: ConnectDirection, error: unknown): void {
  const reason = error instanceof IpcAsyncError ? error.messageMain : (error as Error).message;
  sendIPCEvent("clearConnectBanners", siteId);
  sendIPCEvent("showSiteBanner", describeFailedTransfer({ siteId, hostId, direction, reason: reason ?? "" }));
  sendIPCEvent("getAttention");
}
