import { existsSync } from "node:fs";
import { join } from "node:path";
import { MultiSite } from "../../../shared/constants/siteRecords.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { quoteName } from "../siteDatabase/quoteSql.ts";
import { editHtaccess } from "../wordpress/editHtaccess.ts";
import { adaptHtaccess } from "./adaptHtaccess.ts";
import type { ImporterServices } from "./importers.ts";
import { leaveNetworkFolder, renameSubSites } from "./networkAddresses.ts";

type Services = Pick<ImporterServices, "changeSiteDomain" | "multiSite" | "siteDatabase" | "wpCli">;

/**
 * Moves a site from where it was on its old server to its own domain. What comes from a hosting platform goes back there
 * one day: it keeps its rules for Apache, and the sites of a network keep their names.
 */
export async function moveToOwnDomain(services: Services, site: Site, isFromHosting: boolean): Promise<void> {
  const address = await readAddress(services, site);
  const oldFolder = address ? findOldFolder(site, address) : "";
  if (address && !isFromHosting) {
    const move = { oldDomain: address.host, oldFolder, newDomain: site.host };
    await editHtaccess(site, (rules) => adaptHtaccess(rules, move));
  }
  if (address && oldFolder) {
    if (site.multiSite) await leaveNetworkFolder(services, site, address);
    else await services.changeSiteDomain.change(site, { old: address.host + oldFolder, new: site.host }, true, false);
  }
  await services.changeSiteDomain.changeSiteDomainToHost(site);
  const hasNewNames =
    address && site.multiSite && !isFromHosting && (await renameSubSites(services, site, address.host));
  if (hasNewNames || site.multiSite === MultiSite.Subdomain) await services.multiSite.syncSubdomains(site);
}

/** Takes the path of an address. */
export function hasFolder(site: Site, path: string): boolean {
  return existsSync(join(site.paths.webRoot, decodeURI(path)));
}

async function readAddress({ siteDatabase }: Services, site: Site): Promise<URL | null> {
  const table = quoteName(`${await siteDatabase.getTablePrefix(site)}options`);
  const query = `SELECT option_value FROM ${table} WHERE option_name = 'siteurl'`;
  return URL.parse((await siteDatabase.runQuery(site, query)).trim());
}

/** On its old server, WordPress may have been in a folder of the site that the new one doesn't have. */
function findOldFolder(site: Site, { pathname }: URL): string {
  const folder = pathname.replace(/\/+$/, "");
  return hasFolder(site, folder) ? "" : folder;
}
