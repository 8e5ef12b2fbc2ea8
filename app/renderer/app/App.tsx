import { observer } from "mobx-react-lite";
import { Redirect, Route, Switch } from "react-router-dom";
import { ToastContainer } from "../_components/feedback/ToastContainer.tsx";
import { ModalContainer } from "../_components/modals/TarnModal.tsx";
import { whenFirstScreenIsShown } from "../_helpers/firstScreen.ts";
import { AddonContent } from "../_page/AddonContent.tsx";
import { ErrorBoundaryDialog } from "../_page/ErrorBoundaryDialog.tsx";
import { loadWhenShown } from "../_page/loadWhenShown.tsx";
import { AddonsContext } from "../_stores/AddonsContext.ts";
import { MainPage } from "../mainPage/MainPage.tsx";
import { AddonRoutes } from "./AddonRoutes.tsx";
import { ask } from "./ask.ts";
import { AppStore } from "./AppStore.ts";
import { installDocumentHandlers } from "./documentHandlers.ts";
import { listenToMainProcess } from "./listenToMainProcess.ts";
import type { RouteChildrenProps } from "./routeChildrenProps.ts";

const SettingsPage = loadWhenShown(async () => (await import("../mainPage/otherScreens.ts")).SettingsPage);

// Set this up before the first render, so that no event is missed and rendering never waits for the main process.
const appStore = new AppStore();
listenToMainProcess();
installDocumentHandlers();
void whenFirstScreenIsShown.then(() => ask(({ askForMissingConsent }) => askForMissingConsent()));

const deleteMultipleSitesConfirm = () => ask(({ confirmDeleteSites }) => confirmDeleteSites(appStore.selectedSites));

/** The content of the main window. */
export const App = observer(function App() {
  const { sites, siteStatuses, selectedSites, selectSite, selectSites, unselectSite } = appStore;
  const routeChildrenProps: RouteChildrenProps = {
    sites,
    siteStatuses,
    selectedSites,
    selectSite,
    selectSites,
    unselectSite,
    deleteMultipleSitesConfirm,
  };

  return (
    <AddonsContext value={appStore.addonsContext}>
      <ErrorBoundaryDialog fallback={null}>
        <AddonContent hook="stylesheets" />
      </ErrorBoundaryDialog>
      <Route
        render={({ location }) => (
          <ErrorBoundaryDialog place={location.pathname}>
            <Switch>
              <Redirect exact from="/" to="/main" />
              <Route path="/main" render={(route) => <MainPage {...route} {...routeChildrenProps} />} />
              <Route path="/settings" render={(route) => <SettingsPage {...route} {...routeChildrenProps} />} />
              <AddonRoutes routeChildrenProps={routeChildrenProps} />
            </Switch>
          </ErrorBoundaryDialog>
        )}
      />
      <ModalContainer />
      <ToastContainer className="AppToastContainer" />
    </AddonsContext>
  );
});
