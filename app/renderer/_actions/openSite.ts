import type { AnalyticsLocation } from "../../shared/analytics/analyticsLocation.ts";
import { addProtocol } from "../../shared/helpers/urlProtocol.ts";
import { HooksRenderer } from "../../shared/hooks/HooksRenderer.ts";
import { Site } from "../../shared/models/Site.ts";
import { toast } from "../_components/feedback/toast.ts";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { oncePerSite } from "./oncePerSite.ts";

function openSiteFactory(isDashboard: boolean) {
  const [event, option, filter] = isDashboard
    ? (["v2_site_open_admin", "siteurl", "openSiteAdminUrl"] as const)
    : (["v2_site_view_site", "home", "openSiteUrl"] as const);

  // WordPress needs a second to answer, so people click again.
  return oncePerSite(async (siteId, location: AnalyticsLocation) => {
    analyticsV2.trackEvent(event, { location });
    const site = new Site({ id: siteId });
    // Certificates are for domains. At a site's own port, nothing answers over HTTPS.
    const hasDomain = (isDashboard ? site.host : site.frontendHost) === site.domain;
    const protocol = hasDomain && (await findProtocol(site, option));
    if (protocol) site.protocol = protocol;

    const address = HooksRenderer.applyFilters(filter, isDashboard ? site.adminUrl : site.url, site);
    const [base = "", ...query] = address.split("?");
    const parameters = new URLSearchParams(query.join("?"));
    if (isDashboard && site.oneClickAdminID && new URL(addProtocol(address)).host === site.host) {
      // Only the site's own host gets the login key, since an add-on may have changed the address.
      const key = await ipcAsync("oneClickAdmin:issueKey", siteId).catch(() => null);
      if (key) {
        parameters.set("orvelwp_auto_login", String(site.oneClickAdminID));
        parameters.set("orvelwp_auto_login_key", key);
      }
    }
    const isOpen = await ipcAsync(
      "browserService:launch",
      addProtocol(parameters.size > 0 ? `${base}?${parameters}` : address),
    );
    if (!isOpen) toast({ type: "error", content: `No browser could be opened at ${base}.`, pauseOnHover: true });
  });
}

/** Opens the site in the user's browser. `location` says where in the interface they clicked, for analytics. */
export const openSite = openSiteFactory(false);

/** Opens the site's dashboard, with its administrator signed in if the user has chosen one. */
export const openSiteAdmin = openSiteFactory(true);

/** The protocol in the address that WordPress has stored for the site. */
async function findProtocol(site: Site, option: "siteurl" | "home"): Promise<"http" | "https" | undefined> {
  const answer = await ipcAsync("wpCli:run", site, ["option", "get", option], { ignoreErrors: true }).catch(() => null);
  const address = typeof answer === "string" ? answer.trim().toLowerCase() : "";
  if (address.startsWith("https://")) return "https";
  return address.startsWith("http://") ? "http" : undefined;
}
