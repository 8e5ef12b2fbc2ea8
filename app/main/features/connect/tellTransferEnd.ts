import { describeFailedTransfer, type FailedTransfer } from "../../../shared/helpers/describeFailedTransfer.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { ConnectHistoryEvent } from "../../../shared/types/ConnectHistoryEvent.ts";
import type { SiteBanner } from "../../../shared/types/SiteBanner.ts";
import type { PlatformFloor } from "../../platform/PlatformFloor.ts";
import type { ConnectHistoryService } from "./ConnectHistoryService.ts";

type Services = Pick<PlatformFloor, "sendIPCEvent">;

/** Tells people that a push or pull has worked, and remembers it. */
export function tellSuccess(
  services: Services & { connectHistory: ConnectHistoryService },
  logger: Logger,
  { banner, ...event }: Omit<ConnectHistoryEvent, "timestamp"> & { banner: SiteBanner },
): void {
  try {
    services.connectHistory.storeEvent(banner.siteID, { ...event, timestamp: Date.now() });
  } catch (error) {
    logger.warn(`A ${event.direction} is missing in the history.`, { error });
  }
  tellTransferEnd(services, banner);
}

/** The banner takes the place of those that tell of earlier pushes and pulls. */
export function tellTransferEnd({ sendIPCEvent }: Services, banner: SiteBanner): void {
  sendIPCEvent("clearConnectBanners", banner.siteID);
  sendIPCEvent("showSiteBanner", banner);
  sendIPCEvent("getAttention");
}

/** `outcome` says in whole sentences what the failure has left. */
export function tellFailedTransfer(services: Services, failure: FailedTransfer & { outcome: string }): void {
  const { outcome, ...transfer } = failure;
  const reason = transfer.reason.trim();
  const sentence = /[.!?]$/.test(reason) ? reason : `${reason}.`;
  tellTransferEnd(services, describeFailedTransfer({ ...transfer, reason: `${sentence} ${outcome}`.trim() }));
}
