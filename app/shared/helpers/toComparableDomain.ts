/** The same for domains that lead to the same site, since each leads there with and without "www." before it. */
export function toComparableDomain(domain: string): string {
  return domain.toLowerCase().replace(/^www\./, "");
}
