import type { AnalyticsLocation } from "../../shared/analytics/analyticsLocation.ts";
import type { SiteJSON } from "../../shared/types/SiteJSON.ts";
import { ipcAsyncWithAnalyticsTracking } from "../_helpers/ipcAsyncWithAnalyticsTracking.ts";
import { oncePerSite } from "./oncePerSite.ts";

// A second start would end the servers of the first.
const start = oncePerSite((id, location: AnalyticsLocation) =>
  ipcAsyncWithAnalyticsTracking({
    event: "v2_site_start",
    eventProps: { location },
    channel: "startSite",
    channelArgs: { id },
  }),
);

/** Resolves when the site is running, or when the start has failed and the main process has told the user why. */
export function handleStartSite({ id }: Pick<SiteJSON, "id">, location: AnalyticsLocation): Promise<void> {
  return start(id, location);
}
