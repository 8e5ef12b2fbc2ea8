import type { SiteJSON } from "../types/SiteJSON.ts";
import { findFreeName } from "./findFreeName.ts";
import { formatSiteNicename } from "./formatSiteNicename.ts";
import { toComparableDomain } from "./toComparableDomain.ts";

/** The nice name of a new site. Long names may become the same when they are cut, and then the later one gets a number. */
export function proposeSiteNicename(
  siteName: string,
  tld: string,
  sites: Readonly<Record<string, Pick<SiteJSON, "domain">>>,
): string {
  const niceName = formatSiteNicename(siteName);
  if (niceName === formatSiteNicename(siteName, Infinity)) return niceName;
  const domains = new Set(Object.values(sites).map(({ domain }) => toComparableDomain(domain)));
  return findFreeName(niceName, (name) => !domains.has(toComparableDomain(name + tld)));
}
