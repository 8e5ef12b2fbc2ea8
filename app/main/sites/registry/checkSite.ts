import { isHostName } from "../../../shared/helpers/isHostName.ts";
import { toComparableDomain } from "../../../shared/helpers/toComparableDomain.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import { isRecord } from "./isRecord.ts";
import type { ReadonlySites } from "./SiteRecords.ts";

/**
 * Throws when a record must not take the place of the stored one. Old records may hold what is refused today, so only
 * what has changed counts.
 */
export function checkSite(site: SiteJSON, sites: ReadonlySites): void {
  const stored = sites.get(site.id);
  const hasChanged = (member: keyof SiteJSON) => !stored || site[member] !== stored[member];
  for (const member of ["name", "path", "domain"] as const) {
    if (hasChanged(member) && (typeof site[member] !== "string" || !site[member])) {
      throw new Error(`A site needs a ${member}.`);
    }
    // They would change what a terminal shows, and break the configuration of servers.
    if (hasChanged(member) && /\p{Cc}/u.test(site[member])) {
      throw new Error(`The ${member} of a site can't hold line breaks or other control characters.`);
    }
  }
  if (site.services !== undefined && !(isRecord(site.services) && Object.values(site.services).every(isRecord))) {
    throw new Error("The services of a site have to be records by their names.");
  }
  if (hasChanged("domain")) checkDomain(site, sites);
}

/** Domains get into the configuration of servers, into file names and into the hosts file. */
function checkDomain({ id, domain }: SiteJSON, sites: ReadonlySites): void {
  if (!isHostName(domain)) throw new Error(`"${domain}" can't be the domain of a site.`);
  for (const [otherId, other] of sites) {
    if (otherId !== id && toComparableDomain(other.domain) === toComparableDomain(domain)) {
      throw new Error(`The site "${other.name}" already has the domain ${domain}.`);
    }
  }
}
