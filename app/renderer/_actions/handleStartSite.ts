import type { AnalyticsLocation } from "../../shared/analytics/analyticsLocation.ts";
import type { SiteJSON } from "../../shared/types/SiteJSON.ts";
import { ipcAsyncWithAnalyticsTracking } from "../_helpers/ipcAsyncWithAnalyticsTracking.ts";

/** Done when the site runs, or when it can't: the main process has then told the user why. */
export function handleStartSite(site: Pick<SiteJSON, "id">, location: AnalyticsLocation): Promise<void> {
  return ipcAsyncWithAnalyticsTracking({
    event: "v2_site_start",
    eventProps: { location },
    channel: "startSite",
    channelArgs: site,
  });
}
