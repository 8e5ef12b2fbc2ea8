import type { SiteJSON } from "../types/SiteJSON.ts";
import { findFreeName } from "./findFreeName.ts";
import { formatSiteNicename } from "./formatSiteNicename.ts";
import { toComparableDomain } from "./toComparableDomain.ts";

/**
 * The nice name of a new site. Long names may become the same when they are cut, and names in other alphabets are all "site":
 * the later one gets a number. Empty if the site has no name yet.
 */
export function proposeSiteNicename(
  siteName: string,
  tld: string,
  sites: Readonly<Record<string, Partial<Pick<SiteJSON, "domain" | "path">>>>,
): string {
  const niceName = formatSiteNicename(siteName);
  const isCut = niceName !== formatSiteNicename(siteName, Infinity);
  if (!siteName.trim() || (niceName && !isCut)) return niceName;
  const others = Object.values(sites);
  const isFree = (name: string) =>
    others.every(({ domain = "" }) => toComparableDomain(domain) !== toComparableDomain(name + tld)) &&
    // A site keeps its folder when it gets another domain.
    others.every(({ path = "" }) => path.split(/[\\/]/).at(-1) !== name);
  return niceName ? findFreeName(niceName, isFree) : findFreeName("site", isFree, 2);
}
