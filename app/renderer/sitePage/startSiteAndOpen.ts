import { ANALYTICS_LOCATION, type AnalyticsLocation } from "../../shared/analytics/analyticsLocation.ts";
import { handleStartSite } from "../_actions/handleStartSite.ts";
import { toast } from "../_components/feedback/toast.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import type { SiteStore } from "../_stores/SiteStore.ts";

/** Opens a site in the browser with `open`. If the site isn't running, starts it first. */
export async function startSiteAndOpen(
  site: SiteStore,
  open: (siteId: string, location: AnalyticsLocation) => Promise<void>,
  startLocation: AnalyticsLocation,
): Promise<void> {
  const { id, name } = site;
  const isRunning = () => site.siteStatus === "running";
  if (!isRunning()) {
    await handleStartSite({ id }, startLocation);
    // After a failure, the main process has already told the user why.
    if (!isRunning()) return;
    const isAnswering = await ipcAsync("siteDatabase:waitForDB", { id }).catch(() => false);
    if (!isAnswering) {
      toast({ type: "error", content: `${name} is running, but its database doesn’t answer.` });
      return;
    }
  }
  await open(id, ANALYTICS_LOCATION.OVERVIEW);
}
