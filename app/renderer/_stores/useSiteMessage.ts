import type { match as Match } from "react-router-dom";
import type { SiteMessage } from "../../shared/types/SiteMessage.ts";
import { useRootStores } from "./useRootStores.ts";

/** Returns what the site is doing if `match` is the route of its own page. For components that observe stores. */
export function useSiteMessage(match: Match<{ siteID?: string }> | null, siteID: string): SiteMessage | undefined {
  const { $sites } = useRootStores().$root;
  return match?.params.siteID === siteID ? $sites.getSiteMessageBySiteId(siteID) : undefined;
}
