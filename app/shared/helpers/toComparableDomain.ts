/** Returns the same text for all domains that lead to the same site. Each site is reachable with and without "www.". */
export function toComparableDomain(domain: string): string {
  return domain.toLowerCase().replace(/^www\./, "");
}
