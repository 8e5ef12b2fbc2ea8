import type { AnalyticsLocation } from "../../shared/analytics/analyticsLocation.ts";
import type { SiteJSON } from "../../shared/types/SiteJSON.ts";
import { ipcAsyncWithAnalyticsTracking } from "../_helpers/ipcAsyncWithAnalyticsTracking.ts";

/** By site id. A second start would end the servers of the first, which nobody wants who clicks twice. */
const starts = new Map<string, Promise<void>>();

/** Done when the site runs, or when it can't: the main process has then told the user why. */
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
