import { isHostName } from "../../shared/helpers/isHostName.ts";
import { SiteData } from "../_helpers/SiteData.ts";
import { findDomainProblem } from "./findSiteInfoProblem.ts";

/** Returns what to tell the user if the site can't move to this domain, or undefined if it can. */
export function findDomainChangeProblem(siteId: string, domain: string): string | undefined {
  if (!isHostName(domain)) return "Please enter a valid domain.";
  const otherSites = Object.values(SiteData.getSites()).filter(({ id }) => id !== siteId);
  return findDomainProblem(domain, otherSites)?.text;
}
