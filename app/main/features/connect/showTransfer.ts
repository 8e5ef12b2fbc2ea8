import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";

/** Shows on a site that it is pushed or pulled, until the steps have ended. */
export async function showTransfer<Result>(
  {
    desktopShell: { messages },
    siteProcessManager,
    siteProgress,
  }: Pick<SitesFloor, "desktopShell" | "siteProcessManager" | "siteProgress">,
  site: Site,
  status: SiteStatus,
  steps: () => Promise<Result>,
): Promise<Result> {
  const hasRun = siteProcessManager.hasRunningProcess(site);
  const endProgress = siteProgress.begin(site.id, status, undefined);
  // Who stops all sites stops this one, but not the transfer. People have to see that, and may want to cancel it.
  const showAgain = (_event: unknown, { id }: Pick<Site, "id">) => {
    if (id === site.id && siteProcessManager.getSiteStatus(site) === "halted") {
      siteProcessManager.updateSiteStatus(site, status);
    }
  };
  messages.on("siteStopped", showAgain);
  try {
    return await steps();
  } finally {
    messages.off("siteStopped", showAgain);
    const isRunning = siteProcessManager.hasRunningProcess(site);
    if (isRunning !== hasRun) siteProcessManager.updateSiteStatus(site, isRunning ? "running" : "halted");
    endProgress();
  }
}
