import { ConnectDirection } from "../../../shared/constants/connect.ts";
import { HostId } from "../../../shared/constants/siteRecords.ts";
import type { SiteBanner } from "../../../shared/types/SiteBanner.ts";
import type { PlatformFloor } from "../../platform/PlatformFloor.ts";

type Services = Pick<PlatformFloor, "sendIPCEvent">;

interface FailedTransfer {
  siteId: string;
  hostId: HostId;
  direction: ConnectDirection;
  /** Why it has failed. */
  reason: string;
  /** Says in whole sentences what that has left. */
  outcome: string;
}

const actions = {
  [ConnectDirection.PULL]: { [HostId.VEL]: "pulling from Veltrane", [HostId.TARNWELL]: "pulling from Tarnwell" },
  [ConnectDirection.PUSH]: {
    [HostId.VEL]: "pushing to Veltrane",
    [HostId.TARNWELL]: "pushing this site to Tarnwell",
  },
};

/** The banner takes the place of those that tell of earlier pushes and pulls. */
export function tellTransferEnd({ sendIPCEvent }: Services, banner: SiteBanner): void {
  sendIPCEvent("clearConnectBanners", banner.siteID);
  sendIPCEvent("showSiteBanner", banner);
  sendIPCEvent("getAttention");
}

export function tellFailedTransfer(services: Services, failure: FailedTransfer): void {
  tellTransferEnd(services, describeFailedTransfer(failure));
}

export function describeFailedTransfer({ direction, hostId, outcome, siteId, ...failure }: FailedTransfer): SiteBanner {
  const reason = failure.reason.trim();
  const sentence = /[.!?]$/.test(reason) ? reason : `${reason}.`;
  return {
    siteID: siteId,
    id: `${direction}ing-error`,
    variant: "error",
    title: `Uh-oh! We ran into an issue when ${actions[direction][hostId]}.`,
    message: `${sentence} ${outcome}`.trim(),
  };
}
