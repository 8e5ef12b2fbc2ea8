import type { AnalyticsLocation } from "../../shared/analytics/analyticsLocation.ts";
import type { SiteJSON } from "../../shared/types/SiteJSON.ts";
import { ipcAsyncWithAnalyticsTracking } from "../_helpers/ipcAsyncWithAnalyticsTracking.ts";

/** Resolves when the site has stopped or could not be stopped. */
export function handleStopSite(site: Pick<SiteJSON, "id">, location: AnalyticsLocation): Promise<void> {
  return ipcAsyncWithAnalyticsTracking({
    event: "v2_site_stop",
    eventProps: { location },
    channel: "stopSite",
    channelArgs: site,
  });
}
