import { readFile } from "node:fs/promises";
import { SiteServiceRole } from "../../../shared/constants/siteRecords.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { holds, toRealPath } from "../../sites/registry/siteFolders.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { findWpConfig } from "../../sites/wordpress/findWpConfig.ts";

const findDatabasePort = (site: Site) => site.getSiteServiceByRole(SiteServiceRole.DATABASE)?.ports?.MYSQL?.[0];

/**
 * To be called before the copy's WordPress is changed: its configuration may lead to the database of the source, and may
 * even be that of the source. Fails when a change would reach the source too.
 */
export async function separateWordPress({ wpCli }: Pick<SitesFloor, "wpCli">, source: Site, copy: Site): Promise<void> {
  const configuration = findWpConfig(copy);
  if (!configuration) return;
  const isShared = !holds(toRealPath(copy.longPath), toRealPath(configuration));
  if (isShared && (await readFile(configuration, "utf8")).includes(source.host)) {
    throw new Error(`The copy would share ${toRealPath(configuration)}, which names the address of the site.`);
  }

  const readServer = () => wpCli.run(copy, ["config", "get", "DB_HOST"]);
  const ownPort = `:${findDatabasePort(copy)}`;
  let server = await readServer();
  if (!isShared && server.endsWith(`:${findDatabasePort(source)}`)) {
    await wpCli.run(copy, ["config", "set", "DB_HOST", server.replace(/:\d+$/, ownPort)]);
    server = await readServer();
  }
  // Without a port or a file it is the one that the site's PHP is set to.
  if (server === "localhost" || server.endsWith(ownPort) || server.includes(copy.paths.runData)) return;
  throw new Error(`The WordPress of the copy would change a database that is not its own: its DB_HOST is "${server}".`);
}
