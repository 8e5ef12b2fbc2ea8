import { orvelLogger } from "../../../node/orvelLogger.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { quoteName } from "../siteDatabase/quoteSql.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { findWpConfig } from "../wordpress/findWpConfig.ts";
import { findAddresses } from "./findAddresses.ts";
import { moveDomain } from "./moveDomain.ts";
import { replaceAddresses } from "./replaceAddresses.ts";

const logger = orvelLogger.child({ thread: "main", class: "replaceOwnPort" });

type Collaborators = Pick<SitesFloor, "siteDatabase" | "wpCli">;

/**
 * Gives the site's domain to links and pictures that name its own port. People work there as long as the domain leads
 * nowhere, and anywhere else the port leads to another site or to none. `port` is that of the site where the content was
 * written. Never fails, since nothing else has to wait for this.
 */
export async function replaceOwnPort(services: Collaborators, site: Site, port = site.httpPort): Promise<void> {
  // Without the router, the port is the site's address.
  if (site.host !== site.domain || !port || !findWpConfig(site)) return;
  try {
    await replacePort(services, site, `localhost:${port}`);
  } catch (error) {
    logger.warn("Some addresses may still name the port of a site.", { siteId: site.id, error });
  }
}

async function replacePort({ siteDatabase, wpCli }: Collaborators, site: Site, ownPort: string): Promise<void> {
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
