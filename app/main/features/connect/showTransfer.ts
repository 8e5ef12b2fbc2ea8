import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";

/** Shows on a site that it is pushed or pulled, until the steps have ended. */
export async function showTransfer(
  { siteProcessManager, siteProgress }: Pick<SitesFloor, "siteProcessManager" | "siteProgress">,
  site: Site,
  status: SiteStatus,
  steps: () => Promise<void>,
): Promise<void> {
  const hasRun = siteProcessManager.hasRunningProcess(site);
  const endProgress = siteProgress.begin(site.id, status, undefined);
  try {
    await steps();
  } finally {
    if (!hasRun && siteProcessManager.hasRunningProcess(site)) siteProcessManager.updateSiteStatus(site, "running");
    endProgress();
  }
}
