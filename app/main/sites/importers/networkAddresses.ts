import { isInDomain } from "../../../shared/helpers/isInDomain.ts";
import { toComparableDomain } from "../../../shared/helpers/toComparableDomain.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { createPattern } from "../addresses/addressForms.ts";
import { quoteName, quoteText } from "../siteDatabase/quoteSql.ts";
import { editWpConfig } from "../wordpress/editWpConfig.ts";
import { findWpConfig } from "../wordpress/findWpConfig.ts";
import { changeDomain, moveNetworkToRoot } from "../wordpress/wpConfigEdits.ts";
import type { ImporterServices } from "./importers.ts";

type Services = Pick<ImporterServices, "siteDatabase" | "wpCli">;

/** The beginning of an address, also in JSON, where each slash has a backslash in front of it. */
const start = String.raw`(https?:(?:\\?/){2})(?:www\.)?`;

/**
 * Moves a network from the folder of its old domain to the site's own domain. `address` is that of its main site. Does
 * nothing if the folder is not the whole network's.
 */
export async function leaveNetworkFolder({ siteDatabase, wpCli }: Services, site: Site, address: URL): Promise<void> {
  const folder = `${address.pathname.replace(/\/+$/, "")}/`;
  const prefix = await siteDatabase.getTablePrefix(site);
  const path = await siteDatabase.runQuery(site, `SELECT path FROM ${quoteName(`${prefix}site`)} LIMIT 1`);
  if (path !== folder) return;
  const oldPlace = createPattern(toComparableDomain(address.host) + folder.slice(0, -1));
  const pattern = start + oldPlace.replaceAll("\\/", String.raw`\\?/`);
  await wpCli.run(site, [...searchAll, pattern, `\${1}${site.host}`]);
  const updates = ["site", "blogs"].map(
    (table) => `UPDATE ${quoteName(prefix + table)}
      SET domain = ${quoteText(site.host)}, path = SUBSTRING(path, ${folder.length})
      WHERE domain = ${quoteText(address.host)} AND LEFT(path, ${folder.length}) = ${quoteText(folder)}`,
  );
  await siteDatabase.runQuery(site, updates.join(";\n"));
  await editWpConfig(findWpConfig(site)!, (code) => moveNetworkToRoot(changeDomain(code, site.host)));
}

/**
 * The sites of a network may have domains of their own, which lead to the live ones. Here they get names below the site's
 * domain, such as "rolls-example.shop.local" for "rolls.example". `oldDomain` is that of the main site, which has moved
 * already. False if all others have moved with it.
 */
export async function renameSubSites(services: Services, site: Site, oldDomain: string): Promise<boolean> {
  const { siteDatabase } = services;
  const table = quoteName(`${await siteDatabase.getTablePrefix(site)}blogs`);
  const rows = await siteDatabase.runQuery(site, `SELECT DISTINCT domain FROM ${table}`);
  const domains = rows.split(/\r?\n/).filter((domain) => domain.includes(".") && !isInDomain(domain, site.host));
  // Those of "www.bakery.example" are not below it, but below "bakery.example".
  const subdomains = domains.filter((domain) => isInDomain(domain, oldDomain));
  const foreignDomains = domains.filter((domain) => !subdomains.includes(domain));

  const rename = async (oldNames: string[], pattern: string, replacement: string) => {
    // One search for all of them, since each goes through all tables.
    await services.wpCli.run(site, [...searchAll, pattern, replacement]);
    const updates = oldNames.map((domain) => {
      const { host } = new URL(`http://${domain}`.replace(new RegExp(pattern), replacement));
      return `UPDATE ${table} SET domain = ${quoteText(host)} WHERE domain = ${quoteText(domain)}`;
    });
    await siteDatabase.runQuery(site, updates.join(";\n"));
  };
  if (subdomains.length > 0) {
    const pattern = `${start}([a-zA-Z0-9.-]+)${createPattern(`.${toComparableDomain(oldDomain)}`)}`;
    await rename(subdomains, pattern, `$1$2.${site.host}`);
  }
  if (foreignDomains.length > 0) {
    const names = foreignDomains.map((domain) => toComparableDomain(domain));
    const label = "([a-zA-Z0-9-]+)";
    const furtherLabels = Math.max(...names.map((name) => name.split(".").length)) - 2;
    const numbers = Array.from({ length: furtherLabels }, (_, index) => `$${index + 4}`);
    await rename(
      foreignDomains,
      `${start}(?=${names.map(createPattern).join("|")})${label}\\.${label}${`(?:\\.${label})?`.repeat(furtherLabels)}`,
      `$1$2-$3${numbers.join("")}.${site.host}`,
    );
  }
  return domains.length > 0;
}

const searchAll = ["search-replace", "--all-tables-with-prefix", "--regex"];
