import type { Services } from "../serviceContainer/Services.ts";
import { analyticsV2 } from "./analyticsV2.ts";

/** Records that the application is ready, and what the user's sites run on. */
export function trackAppOpen({ siteData }: Pick<Services, "siteData">): void {
  analyticsV2.trackEvent("v2_app_open");
  const siteList = Object.values(siteData.getSites()).map(({ hostConnections, orvelVersion, services, id }) => ({
    hostConnections,
    orvelVersion,
    services,
    id,
  }));
  analyticsV2.trackEvent("v2_site_manifest", { siteList, when: "app open" });
}
