/*
 * Picks what the current route shows, from the route's site ID and the selection. An ID without a
 * store leads to a redirect, more than one selected site gives a count, and otherwise SitePage
 * gets the store with the route props. The hooks run before these choices, so they are called in
 * the same order on every render and have to cope with a missing site. The page also brings the
 * selection in line with the route.
 */
import { observer } from "mobx-react-lite";
import { useEffect, useEffectEvent } from "react";
import { Redirect, type RouteComponentProps } from "react-router-dom";
import { SeveralSitesIcon } from "../_components/icons/icons.tsx";
import { EmptyArea } from "../_components/text/EmptyArea.tsx";
import { Title } from "../_components/text/Title.tsx";
import { withBannerContainer } from "../_page/withBannerContainer.tsx";
import { BannerStoreDomain } from "../_stores/BannerStore.ts";
import { useRootStores } from "../_stores/useRootStores.ts";
import type { RouteChildrenProps } from "../app/routeChildrenProps.ts";
import { useSiteInfoTroubleshootingBanners } from "./banners/useSiteInfoTroubleshootingBanners.ts";
import styles from "./SiteInfo.module.css";
import { SitePage } from "./SitePage.tsx";

type SiteInfoProps = RouteComponentProps<{ siteID: string }> &
  Pick<RouteChildrenProps, "sites" | "siteStatuses" | "selectedSites" | "selectSite">;

/** Shows the site of the current route, or how many sites are selected. */
export const SiteInfo = withBannerContainer(
  observer(function SiteInfo({ match, location, sites, siteStatuses, selectedSites, selectSite }: SiteInfoProps) {
    const { siteID } = match.params;
    const site = useRootStores().$root.$sites.getSiteStoreBySiteId(siteID);
    const isOneOfSeveral = selectedSites.length > 1;
    useSiteInfoTroubleshootingBanners({
      siteID,
      site: site?.siteData,
      siteStatus: site?.siteStatus,
      isOneOfSeveral,
    });

    // The effect depends on this boolean and not on the store, so it runs again when a missing
    // site becomes known.
    const isKnown = site !== undefined;
    // An effect event reads the selection of the latest render without being a dependency. A
    // changed selection alone therefore doesn't select the site again.
    const selectShownSite = useEffectEvent(() => {
      if (isKnown && !selectedSites.includes(siteID)) selectSite(siteID, false, true);
    });
    // A link from elsewhere may open this page without selecting the site. Later, the user may take it out of several.
    useEffect(() => selectShownSite(), [siteID, isKnown]);

    if (!site) return <Redirect to="/main" />;
    if (isOneOfSeveral) {
      return (
        <EmptyArea border={false} fadeIn>
          <span className={styles.picture}>
            <SeveralSitesIcon size={96} />
          </span>
          <Title>{selectedSites.length} sites selected</Title>
        </EmptyArea>
      );
    }
    return <SitePage {...{ site, match, location, sites, siteStatuses, selectSite }} />;
  }),
  BannerStoreDomain.SITEINFO,
  "Site Info",
);
