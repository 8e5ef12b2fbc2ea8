import { toComparableDomain } from "./toComparableDomain.ts";

/** Whether a host is that of the site or below it. Both may have ports. */
export function isInDomain(host: string, siteHost: string): boolean {
  return `.${host.toLowerCase()}`.endsWith(`.${toComparableDomain(siteHost)}`);
}
