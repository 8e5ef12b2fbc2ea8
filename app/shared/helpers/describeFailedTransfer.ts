import { ConnectDirection } from "../constants/connect.ts";
import { HostId } from "../constants/siteRecords.ts";
import type { SiteBanner } from "../types/SiteBanner.ts";

export interface FailedTransfer {
  siteId: string;
  hostId: HostId;
  direction: ConnectDirection;
  /** Why it has failed. */
  reason: string;
}

const actions = {
  [ConnectDirection.PULL]: { [HostId.VEL]: "pulling from Veltrane", [HostId.TARNWELL]: "pulling from Tarnwell" },
  [ConnectDirection.PUSH]: {
    [HostId.VEL]: "pushing to Veltrane",
    [HostId.TARNWELL]: "pushing this site to Tarnwell",
  },
};

/** The banner of a push or pull that has failed, or could not start. */
export const describeFailedTransfer = ({ siteId, hostId, direction, reason }: FailedTransfer): SiteBanner => ({
  siteID: siteId,
  id: `${direction}ing-error`,
  variant: "error",
  title: `Uh-oh! We ran into an issue when ${actions[direction][hostId]}.`,
  message: reason,
});
