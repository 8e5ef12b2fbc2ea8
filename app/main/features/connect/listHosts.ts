import type { Site } from "../../../shared/models/Site.ts";
import { quoteName } from "../../sites/siteDatabase/quoteSql.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";

/**
 * The host at which a site answers, and those that WordPress has stored: it may still be at another one, for example after a
 * change of the router's mode. Visitors of its counterpart on a platform would be sent there.
 */
export async function listHosts(
  siteDatabase: Pick<SitesFloor["siteDatabase"], "getTablePrefix" | "runQuery">,
  site: Site,
): Promise<string[]> {
  const table = quoteName(`${await siteDatabase.getTablePrefix(site)}options`);
  const query = `SELECT option_value FROM ${table} WHERE option_name IN ('home', 'siteurl')`;
  const addresses = (await siteDatabase.runQuery(site, query)).split("\n");
  // With the letters that stand there, since searches tell capital ones apart.
  const stored = addresses.flatMap(
    (address) => /^https?:\/\/([a-z0-9][\w.-]*(?::\d+)?)(?![^/?#\s])/i.exec(address)?.[1] ?? [],
  );
  // One of them may be the beginning of another one, which has a port.
  return [...new Set([site.host, ...stored])].toSorted((one, other) => other.length - one.length);
}
