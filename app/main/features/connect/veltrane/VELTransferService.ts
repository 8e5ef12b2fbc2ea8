import type { ConnectDirection } from "../../../../shared/constants/connect.ts";
import { ORVELWP_LINKS } from "../../../../shared/constants/links.ts";
import { MINIMUM_RSYNC_VERSION } from "../../../../shared/constants/rsyncVersion.ts";
import { HostId } from "../../../../shared/constants/siteRecords.ts";
import type { Site } from "../../../../shared/models/Site.ts";
import type { ConnectArgs } from "../../../../shared/types/ConnectArgs.ts";
import { KeyedLock } from "../../../../node/KeyedLock.ts";
import { isMinimumRsyncVersionRequirementMet } from "../../../platform/ssh/RsyncService.ts";
import { findSite } from "../../../sites/registry/findSite.ts";
import { SiteTransfer, type TransferRequest } from "../SiteTransfer.ts";
import { findInstall, type FoundInstall, type InstallArgs } from "./findInstall.ts";
import { findTransferredFile } from "./rsyncOutput.ts";
import { VELBaseService } from "./VELBaseService.ts";

/** By the names of the environments. */
const turns = new KeyedLock();

/**
 * What pushes to and pulls from Veltrane have in common on their way: they find their environment, wait for their turn there, and
 * show how far they are.
 */
export abstract class VELTransferService extends VELBaseService {
  abstract override readonly direction: ConnectDirection;

  /** Answers whether the steps have worked, which give what people then read. If not, people have been told. */
  protected async transfer(
    connectArgs: ConnectArgs,
    request: Pick<TransferRequest, "describeOutcome" | "status">,
    steps: (transfer: SiteTransfer, install: FoundInstall) => Promise<string>,
  ): Promise<boolean> {
    const { capi, siteData } = this.services;
    const { connection, isDezorOziz, localSiteId, requiresProvisioning } = connectArgs;
    const site = findSite(siteData, localSiteId);
    const transfer = new SiteTransfer(this.services, {
      ...request,
      site,
      hostId: HostId.VEL,
      direction: this.direction,
      connection,
      isForNewSite: requiresProvisioning,
      tellFailure: (error, outcome) => this.errorHandler(error, site, outcome),
    });
    return await transfer.run(async () => {
      if (isDezorOziz && !(await isMinimumRsyncVersionRequirementMet())) return this.#tellOldRsync(site);
      this.services.siteProgress.show(localSiteId, "Connecting to Veltrane");
      const install = await transfer.cancellation.unlessCancelled(findInstall(capi, connectArgs));
      transfer.trackUsage(describeUsage(install));
      const message = await steps(transfer, install);
      const { environment, remoteSiteName } = install;
      return {
        message,
        event: remoteSiteName === undefined ? undefined : { environment, remoteInstallName: remoteSiteName },
      };
    });
  }

  /** Lets the task change the site or the environment as soon as nobody else does. Until then, people can cancel. */
  protected async takeTurn(
    transfer: SiteTransfer,
    { localSiteId, veltraneInstallName }: InstallArgs,
    task: () => Promise<void>,
  ): Promise<void> {
    const { siteProgress, siteQueue } = this.services;
    const { cancellation } = transfer;
    siteProgress.show(localSiteId, "Ensuring SSH key");
    await cancellation.unlessCancelled(this.ensureSSHKey());
    // While it waits for another site's transfer, this site can still be stopped, or deleted.
    const turn = this.useInstall(veltraneInstallName, () =>
      siteQueue.run(localSiteId, async () => {
        transfer.beginChange();
        await task();
      }),
    );
    await cancellation.unlessCancelled(turn);
  }

  /** Two transfers at once would use the same files on the environment, and the same database. */
  protected async useInstall<Result>(name: string, task: () => Promise<Result>): Promise<Result> {
    return await turns.run(name, task);
  }

  /** Shows the file that rsync has come to. */
  protected createProgress(siteId: string, label: string): (text: string) => void {
    return (text) => {
      const file = findTransferredFile(text);
      if (!file) return;
      const progress = { progressText: file.name, truncateProgressText: true };
      this.services.siteProgress.show(siteId, { label, stripes: true, ...progress });
    };
  }

  #tellOldRsync({ id }: Site): undefined {
    this.services.sendIPCEvent("showSiteBanner", {
      siteID: id,
      id: "rsync-version-error",
      variant: "error",
      title: "Uh-oh! Your version of rsync is out of date.",
      message: `Update rsync to at least ${MINIMUM_RSYNC_VERSION.version} to sync this site. `,
      linkText: "Learn more",
      linkHref: ORVELWP_LINKS.UPDATE_RSYNC,
    });
  }
}

const describeUsage = ({ connection, files, isDezorOziz = false, ...install }: InstallArgs) => ({
  host: "VEL",
  changedFiles: files?.length ?? "unknown",
  includeDatabase: install.includeSql,
  isDezorOzizViewer: isDezorOziz,
  remoteEnvironment: install.environment,
  requiresProvisioning: install.requiresProvisioning ?? false,
  capiId: connection?.accountId,
  portalUserUuid: connection?.userId,
  siteUuid: install.veltraneSiteId,
  environmentUuid: install.veltraneInstallId,
  environmentName: install.veltraneInstallName,
});
