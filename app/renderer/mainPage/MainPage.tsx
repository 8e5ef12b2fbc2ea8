import { CircleQuestionMark } from "lucide-react";
import { useEffect, useState } from "react";
import { Route, Switch, type RouteComponentProps } from "react-router-dom";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { getAddonRoutes } from "../_addons/getAddonRoutes.tsx";
import { reportFirstScreen, whenPainted } from "../_helpers/firstScreen.ts";
import type { RouteChildrenProps } from "../app/routeChildrenProps.ts";
import { EmptyPage } from "../_page/EmptyPage.tsx";
import { ErrorBoundaryDialog } from "../_page/ErrorBoundaryDialog.tsx";
import { loadWhenShown } from "../_page/loadWhenShown.tsx";
import { RoutePlus } from "../_page/RoutePlus.tsx";
import { Window } from "../_page/Window.tsx";
import { ClientProvider } from "../_graphql/ClientProvider.tsx";
import { MainDragDrop } from "./MainDragDrop.tsx";
import styles from "./MainPage.module.css";
import { MainVerticalNav } from "./MainVerticalNav.tsx";
import { SelectSite } from "./SelectSite.tsx";
import { ProductDrawer } from "../productDrawer/ProductDrawer.tsx";
import { SitesSidebar } from "../sitesSidebar/SitesSidebar.tsx";

const Blueprints = loadWhenShown(async () => (await import("./otherScreens.ts")).Blueprints);
const CreateSite = loadWhenShown(async () => (await import("./otherScreens.ts")).CreateSite);
const ExportSite = loadWhenShown(async () => (await import("./otherScreens.ts")).ExportSite);
const ImportBackupPage = loadWhenShown(async () => (await import("./otherScreens.ts")).ImportBackupPage);
const ImportSitePage = loadWhenShown(async () => (await import("./otherScreens.ts")).ImportSitePage);
const MainConnect = loadWhenShown(async () => (await import("./otherScreens.ts")).MainConnect);
const Marketplace = loadWhenShown(async () => (await import("./otherScreens.ts")).Marketplace);
const PullSitePage = loadWhenShown(async () => (await import("./otherScreens.ts")).PullSitePage);
const SiteInfo = loadWhenShown(async () => (await import("./otherScreens.ts")).SiteInfo);
const Support = loadWhenShown(async () => (await import("./otherScreens.ts")).Support);

/** How long the sidebar's fade-in stays active after the window has opened. */
const FADE_IN_MS = 500;

const unknownPage = {
  icon: CircleQuestionMark,
  title: "This page doesn’t exist",
  text: "The ways to all others are at the left.",
};

/** The frame of the main window, with the navigation, the list of sites, and the screen for the current route. */
export function MainPage(props: RouteComponentProps & RouteChildrenProps) {
  const { location, sites, siteStatuses, selectedSites, selectSite } = props;
  const [isDrawerOpen, setIsDrawerOpen] = useState(false);
  const [fadeIn, setFadeIn] = useState(true);

  useEffect(() => {
    sendIPCEvent("refreshSiteStatuses");
    void whenPainted().then(() => {
      sendIPCEvent("main-window-ready");
      reportFirstScreen();
    });
    const timer = setTimeout(() => setFadeIn(false), FADE_IN_MS);
    return () => clearTimeout(timer);
  }, []);

  const { pathname } = location;
  const hasSidebar =
    Object.keys(sites).length > 0 &&
    (/^\/main\/?$/.test(pathname) || /site-info|(export|create|import|pull)-site|import-backup/.test(pathname));
  return (
    <Window className="frame" data-location={pathname}>
      <ClientProvider>
        <MainDragDrop />
        <MainVerticalNav
          selectedSites={selectedSites}
          isDrawerOpen={isDrawerOpen}
          onToggleDrawer={() => setIsDrawerOpen(!isDrawerOpen)}
        />
        <div className={styles.sheet}>
          <ProductDrawer isOpen={isDrawerOpen} onClose={() => setIsDrawerOpen(false)} />
          {hasSidebar && (
            <SitesSidebar
              selectedSites={selectedSites}
              selectSite={selectSite}
              selectSites={props.selectSites}
              unselectSite={props.unselectSite}
              deleteMultipleSitesConfirm={props.deleteMultipleSitesConfirm}
              fadeIn={fadeIn}
            />
          )}
          <Switch>
            <RoutePlus exact path="/main" component={SelectSite} componentProps={{ sites }} />
            <RoutePlus
              path="/main/site-info/:siteID"
              component={SiteInfo}
              componentProps={{ sites, siteStatuses, selectedSites, selectSite }}
            />
            <RoutePlus path="/main/create-site" component={CreateSite} componentProps={{ selectedSites }} />
            <RoutePlus path="/main/export-site/:siteID" component={ExportSite} componentProps={{ sites }} />
            <RoutePlus path={["/main/import-site-analyze", "/main/import-site"]} component={ImportSitePage} />
            <RoutePlus path="/main/import-backup" component={ImportBackupPage} />
            <RoutePlus path="/main/blueprints" component={Blueprints} />
            <RoutePlus path="/main/pull-site" component={PullSitePage} componentProps={{ sites }} />
            <RoutePlus path="/main/connect" component={MainConnect} />
            <RoutePlus path="/main/support" component={Support} />
            <RoutePlus path="/main/marketplace" component={Marketplace} />
            <ErrorBoundaryDialog place={pathname}>
              <AddonPages routeChildrenProps={props} />
            </ErrorBoundaryDialog>
          </Switch>
        </div>
      </ClientProvider>
    </Window>
  );
}

/** The pages of add-ons. */
function AddonPages({ routeChildrenProps }: { routeChildrenProps: RouteComponentProps & RouteChildrenProps }) {
  return (
    <Switch>
      {getAddonRoutes("routes[main]", { routeChildrenProps })}
      <Route>
        <EmptyPage {...unknownPage} />
      </Route>
    </Switch>
  );
}
