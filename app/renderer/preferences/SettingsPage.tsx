import { X } from "lucide-react";
import { useRef, useState } from "react";
import { Link, Switch, type RouteComponentProps } from "react-router-dom";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { getOrvelChannel } from "../../shared/helpers/buildChannel.ts";
import { getQueryParameter } from "../_actions/routeParameters.ts";
import { Icon } from "../_components/Icon.tsx";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { ErrorBoundaryDialog } from "../_page/ErrorBoundaryDialog.tsx";
import { RoutePlus } from "../_page/RoutePlus.tsx";
import { Window } from "../_page/Window.tsx";
import type { RouteChildrenProps } from "../app/routeChildrenProps.ts";
import { useFocusTrap } from "../_hooks/useFocusTrap.ts";
import { AddonSettings } from "./AddonSettings.tsx";
import { getAddonMenuItems } from "./addonMenuItems.ts";
import { SettingsAdvanced } from "./SettingsAdvanced.tsx";
import { SettingsAppearanceAndBehavior } from "./SettingsAppearanceAndBehavior.tsx";
import { SettingsConnectedAccounts } from "./SettingsConnectedAccounts.tsx";
import { SettingsDevelopment } from "./SettingsDevelopment.tsx";
import { SettingsExported } from "./SettingsExporting.tsx";
import { SettingsNewSiteDefaults } from "./SettingsNewSiteDefaults.tsx";
import styles from "./SettingsPage.module.css";
import { SettingsSidebar } from "./SettingsSidebar.tsx";

export type SettingsPageProps = RouteComponentProps & RouteChildrenProps;

/** The preferences fill the whole window. Closing them leads back to where the user came from. */
export function SettingsPage(props: SettingsPageProps) {
  const { pathname } = props.location;
  const view = useRef<HTMLDivElement>(null);
  // The links to the panes don't repeat the path, so only the first route has it.
  const [returnPath] = useState(readReturnPath);
  useFocusTrap({ ref: view, isActive: true, coversPage: true });
  const addonMenuItems = getAddonMenuItems();

  return (
    <Window ref={view} className="frame" data-location={pathname}>
      <div className="frame-rail">
        <Link
          {...getElTrackAttrs("SettingsClose1")}
          to={returnPath}
          className={styles.close}
          aria-label="Close Preferences"
          onClick={() => analyticsV2.trackEvent("v2_preferences_close")}
        >
          <Icon of={X} size={20} />
        </Link>
      </div>
      <div className={styles.sheet}>
        <SettingsSidebar addonMenuItems={addonMenuItems} />
        <main className={styles.content}>
          <ErrorBoundaryDialog place={pathname}>
            <Switch>
              <RoutePlus exact path="/settings" component={SettingsAppearanceAndBehavior} />
              <RoutePlus path="/settings/advanced" component={SettingsAdvanced} />
              <RoutePlus path="/settings/exporting" component={SettingsExported} />
              <RoutePlus path="/settings/connect" component={SettingsConnectedAccounts} />
              <RoutePlus path="/settings/new" component={SettingsNewSiteDefaults} />
              {getOrvelChannel() === "dev" && (
                <RoutePlus path="/settings/development" component={SettingsDevelopment} />
              )}
              {addonMenuItems.map((menuItem) => (
                <RoutePlus
                  key={menuItem.path}
                  path={`/settings/${menuItem.path}`}
                  component={AddonSettings}
                  componentProps={{ menuItem, pageProps: props }}
                />
              ))}
            </Switch>
          </ErrorBoundaryDialog>
        </main>
      </div>
    </Window>
  );
}

function readReturnPath(): string {
  const path = getQueryParameter("returnPath") ?? "/main";
  // The menu also opens the preferences while they are open. After a reload, they would lead to themselves.
  return path.startsWith("/settings") ? "/main" : path;
}
