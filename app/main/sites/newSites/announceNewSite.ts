import { HooksMain } from "../../../shared/hooks/HooksMain.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { SitesFloor } from "../SitesFloor.ts";

type Collaborators = Pick<
  SitesFloor,
  "browserManager" | "desktopShell" | "orvelLogger" | "sendIPCEvent" | "siteProgress"
>;

/** Tells people, the windows and add-ons that a new site is complete and runs. */
export function announceNewSite(services: Collaborators, site: Site): void {
  const { browserManager, desktopShell, orvelLogger, sendIPCEvent, siteProgress } = services;
  const notification = new desktopShell.Notification({ title: `${site.name} Added`, body: "Click to view site." });
  notification.on("click", () => void browserManager.openInBrowser(site.url));
  notification.show();
  sendIPCEvent("updateSiteStatus", site.id, "running");
  siteProgress.show(site.id, undefined);
  HooksMain.doActions("siteAdded", site).catch((error: unknown) =>
    orvelLogger.warn("An add-on failed after a site was added.", { error }),
  );
  sendIPCEvent("siteAdded", site);
}
