import type { SiteStatus } from "../../shared/constants/siteStatuses.ts";
import type { Site } from "../../shared/models/Site.ts";
import type { AppStore } from "../app/AppStore.ts";
import type { LiveLinkProps } from "./liveLinks/useLiveLink.ts";

/** Props that a site's page hands to each of its tabs. This includes tabs of add-ons. */
export interface SiteRouteChildrenProps extends Pick<AppStore, "sites" | "siteStatuses">, LiveLinkProps {
  site: Site;
  siteStatus: SiteStatus | undefined;
  /** The installed version, or "unknown" if it can't be read. Missing until it is known. */
  wpVersion: string | undefined;
  /** Missing if there is no update. */
  latestWpVersion: string | undefined;
  params: { siteID: string };
}
