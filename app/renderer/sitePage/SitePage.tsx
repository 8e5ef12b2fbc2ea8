import { observer } from "mobx-react-lite";
import { useEffect } from "react";
import { Redirect, type RouteComponentProps } from "react-router-dom";
import { ANALYTICS_LOCATION } from "../../shared/analytics/analyticsLocation.ts";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { handleStopSite } from "../_actions/handleStopSite.ts";
import { openSite, openSiteAdmin } from "../_actions/openSite.ts";
import { Button } from "../_components/buttons/Button.tsx";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { TableList } from "../_components/lists/TableList.tsx";
import { TableListRow } from "../_components/lists/TableListRow.tsx";
import { SiteInfoInnerPane } from "../_components/text/SiteInfoInnerPane.tsx";
import { TabNav } from "../_components/navigation/TabNav.tsx";
import { PageTitleBar } from "../_screens/PageTitleBar.tsx";
import { SiteMessageOverlay } from "../_screens/SiteMessageOverlay.tsx";
import { withBannerContainer } from "../_screens/withBannerContainer.tsx";
import { BannerStoreDomain } from "../_stores/BannerStore.ts";
import { useRootStores } from "../_stores/useRootStores.ts";
import styles from "./SitePage.module.css";
import { SiteStatusIndicator } from "./SiteStatusIndicator.tsx";
import { useSiteBanners } from "./useSiteBanners.tsx";

interface SitePageProps extends RouteComponentProps<{ siteID: string }> {
  selectedSites: readonly string[];
  selectSite: (siteId: string, goToRoute?: boolean, replace?: boolean) => void;
}

/** A site's page. So far, the user can start, stop and open the site here. */
export const SitePage = withBannerContainer(
  observer(function SitePage({ match, selectedSites, selectSite }: SitePageProps) {
    const { siteID } = match.params;
    const site = useRootStores().$root.$sites.getSiteStoreBySiteId(siteID);
    const isSelected = selectedSites.includes(siteID);
    const isKnown = site !== undefined;
    // A link from elsewhere may open this page without selecting the site.
    useEffect(() => {
      if (isKnown && !isSelected) selectSite(siteID, false, true);
    }, [siteID, isKnown, isSelected, selectSite]);
    useSiteBanners(siteID);

    if (!site) return <Redirect to="/main" />;
    const { siteData, siteStatus } = site;
    const isRunning = siteStatus === "running";
    return (
      <>
        <PageTitleBar title={site.name}>
          <div className={styles.status}>
            <SiteStatusIndicator
              site={{ id: siteID }}
              siteStatus={siteStatus}
              handleStopSite={(stopped) => void handleStopSite(stopped, ANALYTICS_LOCATION.TOP_RIGHT)}
            />
          </div>
        </PageTitleBar>
        <TabNav
          aria-label="Site"
          tabs={[{ path: match.url, label: "Overview" }]}
          aux={
            <>
              <Button
                {...getElTrackAttrs("SiteOpenAdmin")}
                disabled={!isRunning}
                onClick={() => void openSiteAdmin(siteID, ANALYTICS_LOCATION.OPEN_ADMIN).catch(reportError)}
              >
                WP Admin
              </Button>
              <PrimaryButton
                {...getElTrackAttrs("SiteOpenUrl")}
                disabled={!isRunning}
                onClick={() => void openSite(siteID, ANALYTICS_LOCATION.OPEN_SITE).catch(reportError)}
              >
                Open site
              </PrimaryButton>
            </>
          }
        />
        <SiteInfoInnerPane>
          <TableList>
            <TableListRow label="Site domain" selectable>
              {siteData.domain}
            </TableListRow>
            <TableListRow label="Site folder" selectable>
              {siteData.path}
            </TableListRow>
            <TableListRow label="Web server">
              {isRunning && siteData.httpPort ? (
                <TextButtonExternal href={`http://localhost:${siteData.httpPort}`}>
                  localhost:{siteData.httpPort}
                </TextButtonExternal>
              ) : (
                "Not running"
              )}
            </TableListRow>
          </TableList>
          <p className={styles.later}>Everything else about a site comes with a later version.</p>
        </SiteInfoInnerPane>
        <SiteMessageOverlay site={{ id: siteID, name: site.name }} siteStatus={siteStatus} match={match} />
      </>
    );
  }),
  BannerStoreDomain.SITEINFO,
  "Site Info",
);
