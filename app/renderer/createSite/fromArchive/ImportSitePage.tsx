import { Component } from "react";
import { Redirect, Route, type RouteComponentProps, Switch } from "react-router-dom";
import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { ImportManifest } from "../../../shared/types/ImportManifest.ts";
import type { ImportSiteSettings } from "../../../shared/types/ImportSiteSettings.ts";
import { Step, Stepper } from "../../_components/navigation/Stepper.tsx";
import { onIPCEvent } from "../../_helpers/onIPCEvent.ts";
import { updateSiteSettings } from "../../_stores/createSite/updateSiteSettings.ts";
import { CreateSheet } from "../CreateSheet.tsx";
import { NewSiteEnvironment } from "../NewSiteEnvironment.tsx";
import { ImportSiteAnalyze } from "./ImportSiteAnalyze.tsx";
import { ImportSiteSite } from "./ImportSiteSite.tsx";

interface ImportSiteState {
  /** Empty until an archive has been read. */
  siteSettings: Partial<ImportSiteSettings>;
  /** From the request for the site until its page opens, or until the request has failed. */
  isSubmitting: boolean;
}

const importSitePaths = {
  analyze: "/main/import-site-analyze",
  site: "/main/import-site/",
  environment: "/main/import-site/environment",
};

/** Turns an archive into a site. The same sheet stays open from the reading of the archive until the site appears. */
export class ImportSitePage extends Component<RouteComponentProps, ImportSiteState> {
  override state: ImportSiteState = { siteSettings: {}, isSubmitting: false };
  readonly #updateSiteSettings = updateSiteSettings.bind(this);
  /** The name of the site that is being imported. */
  #requestedSite: string | undefined;
  #stopListening = () => {};

  override componentDidMount(): void {
    this.#stopListening = onIPCEvent("siteNotAdded", (failedSite) => {
      if (failedSite === this.#requestedSite) this.#setRequestedSite(undefined);
    });
  }

  override componentWillUnmount(): void {
    this.#stopListening();
  }

  readonly #showSettings = async (manifest: ImportManifest): Promise<void> => {
    // Nothing of an earlier archive may remain.
    this.setState({ siteSettings: {} });
    this.#setRequestedSite(undefined);
    await this.#updateSiteSettings(manifest);
    // The way back skips the reading of the archive.
    this.props.history.replace(importSitePaths.site);
  };

  readonly #importSite = (): void => {
    // A second click may come before the button shows that it is busy.
    if (this.#requestedSite !== undefined) return;
    const siteSettings = this.state.siteSettings as ImportSiteSettings;
    this.#setRequestedSite(siteSettings.siteName);
    sendIPCEvent("importSite", siteSettings);
  };

  #setRequestedSite(name: string | undefined): void {
    this.#requestedSite = name;
    this.setState({ isSubmitting: name !== undefined });
  }

  override render() {
    const { history, location } = this.props;
    const { siteSettings, isSubmitting } = this.state;
    const isAnalyzing = location.pathname.startsWith(importSitePaths.analyze);
    const isAtEnvironment = location.pathname === importSitePaths.environment;
    const step = {
      siteSettings: siteSettings as ImportSiteSettings,
      updateSiteSettings: this.#updateSiteSettings,
      onGoBack: () => history.goBack(),
    };
    return (
      <CreateSheet
        name="Import Site"
        closeButton={{ "aria-label": "Close Import Site", ...getElTrackAttrs("ImportSiteClose") }}
        bar={
          !isAnalyzing && (
            <Stepper>
              <Step number={1} active={!isAtEnvironment} done={isAtEnvironment}>
                Set up site
              </Step>
              <Step number={2} active={isAtEnvironment}>
                Set up environment
              </Step>
            </Stepper>
          )
        }
        onClose={() => history.push("/main")}
      >
        <Switch>
          <Route path={importSitePaths.analyze}>
            <ImportSiteAnalyze onRead={this.#showSettings} />
          </Route>
          {!siteSettings.zip && <Redirect to="/main" />}
          <Route exact path={importSitePaths.site}>
            <ImportSiteSite {...step} onContinue={() => history.push(importSitePaths.environment)} />
          </Route>
          <Route exact path={importSitePaths.environment}>
            <NewSiteEnvironment
              {...step}
              continueButtonText="Import site"
              isSubmitting={isSubmitting}
              onContinue={this.#importSite}
            />
          </Route>
        </Switch>
      </CreateSheet>
    );
  }
}
