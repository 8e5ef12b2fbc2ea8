import type { Services } from "./Services.ts";

/** Records in usage analytics that the application is ready, and which services the user's sites use. */
export function trackAppOpen({ analyticsV2, siteData }: Pick<Services, "analyticsV2" | "siteData">): void {
  analyticsV2.trackEvent("v2_app_open");
  const siteList = Object.values(siteData.getSites()).map(({ hostConnections, orvelVersion, services, id }) => ({
    hostConnections,
    orvelVersion,
    services,
    id,
  }));
  analyticsV2.trackEvent("v2_site_manifest", { siteList, when: "app open" });
}
