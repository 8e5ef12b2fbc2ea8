/*
 * Lays out one site: header, tab bar with the two open buttons, the content of the current tab, a
 * footer and the connect drawer. Hooks turn the store and the path into versions, live link data
 * and drawer state, and most of that is gathered in one props object which the tabs share. The
 * built-in tabs are tried first, and whatever they leave goes to AddonTabs, which ends with the
 * overview. Since the page outlives a change of site, state that belongs to one site has to be
 * tied to its ID.
 */
import { observer } from "mobx-react-lite";
import { Route, Switch, type RouteComponentProps } from "react-router-dom";
import { ANALYTICS_LOCATION } from "../../shared/analytics/analyticsLocation.ts";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { onFirstClick } from "../_actions/onFirstClick.ts";
import { openSite, openSiteAdmin } from "../_actions/openSite.ts";
import { Button } from "../_components/buttons/Button.tsx";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { TabNav } from "../_components/navigation/TabNav.tsx";
import { AddonContent } from "../_page/AddonContent.tsx";
import { getAddonRoutes } from "../_addons/getAddonRoutes.tsx";
import { ErrorBoundaryDialog } from "../_page/ErrorBoundaryDialog.tsx";
import { RoutePlus } from "../_page/RoutePlus.tsx";
import { SiteMessageOverlay } from "../_page/SiteMessageOverlay.tsx";
import type { SiteStore } from "../_stores/SiteStore.ts";
import { useRootStores } from "../_stores/useRootStores.ts";
import type { AppStore } from "../app/AppStore.ts";
import { SiteInfoBackups } from "./backups/SiteInfoBackups.tsx";
import { ConnectDrawer } from "./connect/ConnectDrawer.tsx";
import { SiteInfoConnect } from "./connect/SiteInfoConnect.tsx";
import { useConnectDrawer } from "./connect/useConnectDrawer.ts";
import { SiteInfoDatabase } from "./database/SiteInfoDatabase.tsx";
import { SiteInfoHeader } from "./header/SiteInfoHeader.tsx";
import { MoreMenu } from "./MoreMenu.tsx";
import { LiveLinksToggle } from "./liveLinks/LiveLinksToggle.tsx";
import { useLiveLink } from "./liveLinks/useLiveLink.ts";
import { SiteInfoOverview } from "./overview/SiteInfoOverview.tsx";
import type { SiteRouteChildrenProps } from "./routeChildrenProps.ts";
import styles from "./SitePage.module.css";
import { startSiteAndOpen } from "./startSiteAndOpen.ts";
import { SiteInfoTools } from "./tools/SiteInfoTools.tsx";
import { useMissingFolderBanner } from "./useMissingFolderBanner.ts";
import { useWpVersions } from "./useWpVersions.ts";

interface SitePageProps
  extends
    Pick<RouteComponentProps<{ siteID: string }>, "match" | "location">,
    Pick<SiteRouteChildrenProps, "sites" | "siteStatuses">,
    Pick<AppStore, "selectSite"> {
  site: SiteStore;
}

/** A site's header and tabs. Stays mounted when the user goes from one site to another. */
export const SitePage = observer(function SitePage(props: SitePageProps) {
  const { site, match, location, sites, siteStatuses, selectSite } = props;
  // The addresses below depend on the router's mode. Reading it renders them again when it changes.
  const { $offline, $router } = useRootStores().$root;
  // The value itself isn't used. Reading it inside the observer is what subscribes this component
  // to the mode, so the line can't be dropped as unused.
  const { mode: _mode } = $router;
  const { id, name, host, url, siteData, siteStatus } = site;
  const versions = useWpVersions(site);
  const liveLink = useLiveLink(site);
  // While the drawer matters to the path, the tabs go by tabPath and not by the real path. TabNav
  // below gets a location with that path put in.
  const { tabPath, direction, isDrawerOpen, closeDrawer } = useConnectDrawer(location.pathname);
  useMissingFolderBanner(site);

  // One object serves the built-in tabs and those of add-ons. The later keys win over the spread
  // ones, so versions and liveLink can't replace the site, its status or the params. "satisfies"
  // checks the shape without widening the type.
  const routeChildrenProps = {
    ...versions,
    ...liveLink,
    sites,
    siteStatuses,
    site: siteData,
    siteStatus,
    params: match.params,
  } satisfies SiteRouteChildrenProps;
  // Without this, a URL that ends in a slash would give tab paths with two. For example, "/a/7/"
  // becomes "/a/7", and the database tab gets "/a/7/database". A URL without a final slash stays
  // as it is.
  const address = match.url.replace(/\/$/, "");
  // A site without a status counts as one that can be opened, and so does a halted one, because
  // the click goes through startSiteAndOpen. With another status both buttons are disabled.
  const canOpen = siteStatus === undefined || siteStatus === "running" || siteStatus === "halted";
  // Makes the click handler for either button; calling it during render starts nothing by itself.
  // The tuple type ties the arguments to an action and one of two start locations. Nobody waits
  // for the promise, so its failure is passed to reportError here.
  const open = (...[action, startLocation]: [typeof openSite, "open-site" | "open-admin"]) =>
    onFirstClick(() => void startSiteAndOpen(site, action, startLocation).catch(reportError));

  // The outer Switch renders only its first matching child. ErrorBoundaryDialog has no path and so
  // matches whatever is left, which means that it must stay last. Routes match against match.path,
  // the pattern, while the tabs link to the address with the real ID. The key on LiveLinksToggle
  // gives each site a fresh toggle, as this page isn't mounted anew for another site.
  return (
    <>
      <SiteInfoHeader site={siteData} siteStatus={siteStatus} />
      <TabNav
        aria-label="Site"
        location={{ ...location, pathname: tabPath }}
        tabs={[
          { path: address, label: "Overview" },
          { path: `${address}/database`, label: "Database" },
          { path: `${address}/backups`, label: "Backups" },
          { path: `${address}/tools`, label: "Tools" },
        ]}
        aux={
          <>
            <Button
              {...getElTrackAttrs("SiteOpenAdmin")}
              aria-label="Go to WP Admin"
              disabled={!canOpen}
              onClick={open(openSiteAdmin, ANALYTICS_LOCATION.OPEN_ADMIN)}
            >
              WP Admin
            </Button>
            <PrimaryButton
              {...getElTrackAttrs("SiteOpenUrlFromTab")}
              aria-label="Open site in browser"
              disabled={!canOpen}
              onClick={open(openSite, ANALYTICS_LOCATION.OPEN_SITE)}
            >
              Open site
            </PrimaryButton>
          </>
        }
      >
        <ErrorBoundaryDialog place={id} fallback={null}>
          <AddonContent hook="SiteInfo_TabNav_Items" args={[siteData]} />
          <MoreMenu site={siteData} />
        </ErrorBoundaryDialog>
      </TabNav>
      <Switch>
        <RoutePlus path={`${match.path}/database`} component={SiteInfoDatabase} componentProps={routeChildrenProps} />
        <RoutePlus path={`${match.path}/backups`} component={SiteInfoBackups} componentProps={routeChildrenProps} />
        <RoutePlus
          path={`${match.path}/tools`}
          component={SiteInfoTools}
          componentProps={{ ...routeChildrenProps, host, url }}
        />
        <ErrorBoundaryDialog place={tabPath}>
          <AddonTabs routeChildrenProps={routeChildrenProps} host={host} />
        </ErrorBoundaryDialog>
      </Switch>
      <footer className={styles.bar}>
        <LiveLinksToggle
          key={id}
          site={siteData}
          siteStatus={siteStatus}
          status={$offline.offline ? "offline" : liveLink.tunnelStatus}
          siteUrl={liveLink.tunnelHostname}
          username={liveLink.tunnelUsername}
          password={liveLink.tunnelPassword}
          onClickEnableButton={liveLink.enableTunnel}
          onClickDisableButton={liveLink.disableTunnel}
        />
        <SiteInfoConnect $site={site} selectSite={selectSite} isDrawerOpen={isDrawerOpen} />
      </footer>
      <ConnectDrawer site={site} direction={direction} isOpen={isDrawerOpen} onClose={closeDrawer} />
      <SiteMessageOverlay site={{ id, name }} siteStatus={siteStatus} match={match} />
    </>
  );
});

/** The tabs of add-ons, or the overview if none of them matches. */
function AddonTabs({ routeChildrenProps, host }: { routeChildrenProps: SiteRouteChildrenProps; host: string }) {
  // getAddonRoutes is called as a function so that its routes become direct children of this
  // Switch, which looks only at those. The Route without a path matches everything and has to come
  // last. The call sits in a component of its own to run below the ErrorBoundaryDialog; made in
  // SitePage, it would throw outside it.
  return (
    <Switch>
      {getAddonRoutes("routes[site-info]", { routeChildrenProps })}
      <Route>
        <SiteInfoOverview {...routeChildrenProps} host={host} />
      </Route>
    </Switch>
  );
}
