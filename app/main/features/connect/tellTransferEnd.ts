import { describeFailedTransfer, type FailedTransfer } from "../../../shared/helpers/describeFailedTransfer.ts";
import type { SiteBanner } from "../../../shared/types/SiteBanner.ts";
import type { PlatformFloor } from "../../platform/PlatformFloor.ts";

type Services = Pick<PlatformFloor, "sendIPCEvent">;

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
