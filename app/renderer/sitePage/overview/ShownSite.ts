import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import type { Site } from "../../../shared/models/Site.ts";

/** What each row of the overview gets. */
export interface ShownSite {
  site: Site;
  /** Missing until it is known. */
  siteStatus: SiteStatus | undefined;
}
