import { HostId } from "../../../../shared/constants/siteRecords.ts";
import { updateHostConnectionRemoteSite } from "../../../../shared/helpers/hostConnections.ts";
import type { Logger } from "../../../../shared/logging.ts";
import type { TarnwellDezorOzizArgs, TarnwellPushPullSiteArgs } from "../../../../shared/types/TarnwellTransfer.ts";
import { describeReason } from "../../../../node/describeReason.ts";
import { captureException } from "../../../platform/errorReporting/errorReportingClient.ts";
import { findSite } from "../../../sites/registry/findSite.ts";
import { SiteTransfer, type TransferRequest, type TransferServices } from "../SiteTransfer.ts";
import { tellFailedTransfer } from "../tellTransferEnd.ts";

export type TarnwellRequest = TarnwellPushPullSiteArgs & Partial<TarnwellDezorOzizArgs>;

/** A push or pull with Tarnwell. */
export function openTransfer(
  services: TransferServices,
  logger: Logger,
  { connection, environment, includeSql, localSite, requiresProvisioning = false, ...request }: TarnwellRequest,
  more: Pick<TransferRequest, "direction" | "status" | "describeOutcome">,
): SiteTransfer {
  const { direction } = more;
  const site = findSite(services.siteData, localSite.id);
  // Add-ons may only say where to, and mean the account that the site is connected with.
  const { hostConnections } = updateHostConnectionRemoteSite(site.toJSON(), request.tarnwellSiteID, environment);
  const transfer = new SiteTransfer(services, {
    ...more,
    site,
    hostId: HostId.TARNWELL,
    connection: connection ?? hostConnections?.[0],
    isForNewSite: requiresProvisioning,
    tellFailure: (error, outcome) => {
      logger.error(`A ${direction} has failed.`, { eventId: captureException(error), error });
      const reason = describeReason(findFirstCause(error));
      tellFailedTransfer(services, { siteId: site.id, hostId: HostId.TARNWELL, direction, reason, outcome });
    },
  });
  const { syncInstructions } = request;
  transfer.trackUsage({
    host: "TW",
    changedFiles: syncInstructions ? Object.values(syncInstructions).flat().length : "unknown",
    includeDatabase: includeSql,
    isDezorOzizViewer: syncInstructions !== undefined,
    remoteEnvironment: environment,
    requiresProvisioning,
  });
  return transfer;
}

/** The others only say which step it was. */
function findFirstCause(error: unknown): unknown {
  return error instanceof Error && error.cause ? findFirstCause(error.cause) : error;
}
