import type { ConnectDirection } from "../../../../shared/constants/connect.ts";
import { HostId } from "../../../../shared/constants/siteRecords.ts";
import type { Logger } from "../../../../shared/logging.ts";
import { describeReason } from "../../../../node/describeReason.ts";
import { captureException } from "../../../platform/errorReporting/errorReportingClient.ts";
import type { PlatformFloor } from "../../../platform/PlatformFloor.ts";
import { tellFailedTransfer } from "../tellTransferEnd.ts";

type Services = Pick<PlatformFloor, "sendIPCEvent">;

interface Failure {
  siteId: string;
  direction: ConnectDirection;
  error: unknown;
  /** What it has left. */
  outcome: string;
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
