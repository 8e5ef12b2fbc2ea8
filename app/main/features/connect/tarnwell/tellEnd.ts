import type { ConnectDirection } from "../../../../shared/constants/connect.ts";
import { HostId } from "../../../../shared/constants/siteRecords.ts";
import type { Logger } from "../../../../shared/logging.ts";
import type { ConnectHistoryEvent } from "../../../../shared/types/ConnectHistoryEvent.ts";
import type { SiteBanner } from "../../../../shared/types/SiteBanner.ts";
import { describeReason } from "../../../../node/describeReason.ts";
import { captureException } from "../../../platform/errorReporting/errorReportingClient.ts";
import type { PlatformFloor } from "../../../platform/PlatformFloor.ts";
import type { ConnectHistoryService } from "../ConnectHistoryService.ts";
import { tellFailedTransfer, tellTransferEnd } from "../tellTransferEnd.ts";

type Services = Pick<PlatformFloor, "sendIPCEvent"> & { connectHistory: ConnectHistoryService };

interface Failure {
  siteId: string;
  direction: ConnectDirection;
  error: unknown;
  /** What it has left. */
  outcome: string;
}

/** Tells people that a push or pull has worked, and remembers it. */
export function tellSuccess(
  services: Services,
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

/** Tells people why a push or pull has failed. */
export function tellFailure(services: Services, logger: Logger, { siteId, direction, error, outcome }: Failure): void {
  logger.error(`A ${direction} has failed.`, { eventId: captureException(error), error });
  // The others only say which step it was.
  let first = error;
  while (first instanceof Error && first.cause) first = first.cause;
  const reason = describeReason(first);
  tellFailedTransfer(services, { siteId, hostId: HostId.TARNWELL, direction, reason, outcome });
}
