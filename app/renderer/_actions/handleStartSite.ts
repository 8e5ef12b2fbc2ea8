import type { AnalyticsLocation } from "../../shared/analytics/analyticsLocation.ts";
import type { SiteJSON } from "../../shared/types/SiteJSON.ts";
import { ipcAsyncWithAnalyticsTracking } from "../_helpers/ipcAsyncWithAnalyticsTracking.ts";

/** Running starts by site id. A second click must not start the site again, which would end the first servers. */
const starts = new Map<string, Promise<void>>();

/** Resolves when the site is running, or when the start has failed and the main process has told the user why. */
export function handleStartSite(site: Pick<SiteJSON, "id">, location: AnalyticsLocation): Promise<void> {
  const known = starts.get(site.id);
  if (known) return known;
  const start = ipcAsyncWithAnalyticsTracking({
    event: "v2_site_start",
    eventProps: { location },
    channel: "startSite",
    channelArgs: site,
  }).finally(() => starts.delete(site.id));
  starts.set(site.id, start);
  return start;
}
