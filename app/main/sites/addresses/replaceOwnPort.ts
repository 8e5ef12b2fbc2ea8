import type { Site } from "../../../shared/models/Site.ts";
import { quoteName } from "../siteDatabase/quoteSql.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { findWpConfig } from "../wordpress/findWpConfig.ts";
import { findAddresses } from "./findAddresses.ts";
import { moveDomain } from "./moveDomain.ts";
import { replaceAddresses } from "./SearchReplacerWPDatabaseDomain.ts";

/**
 * Gives links and pictures the site's domain that name its own port. People work there as long as the domain does not lead
 * to the site, and not all that they write gets the domain at once. `port` is that of the site from which the content is.
 */
export async function replaceOwnPort(
  { siteDatabase, wpCli }: Pick<SitesFloor, "siteDatabase" | "wpCli">,
  site: Site,
  port = site.frontendPort,
): Promise<void> {
  // In the router mode "localhost" the port is the site's address.
  if (globalThis.localhostRouting || !port || !findWpConfig(site)) return;
  const ownPort = `localhost:${port}`;
  const found = await findAddresses(siteDatabase, site, ownPort);
  if (found.forms.length === 0) return;
  const table = quoteName(`${await siteDatabase.getTablePrefix(site)}options`);
  const home = await siteDatabase.runQuery(site, `SELECT option_value FROM ${table} WHERE option_name = 'home'`);
  const desiredProtocol = home.startsWith("https:") ? "https" : undefined;
  const subSites = (site.multiSiteDomains ?? []).flatMap((address) => URL.parse(address)?.host ?? []);
  for (const newHost of new Set([site.domain, ...subSites])) {
    const oldHost = moveDomain(newHost, site.domain, ownPort);
    if (oldHost !== newHost) await replaceAddresses(wpCli, site, found, { oldHost, newHost, desiredProtocol });
  }
}
