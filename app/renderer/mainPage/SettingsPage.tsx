import { Settings, X } from "lucide-react";
import { Link, type RouteComponentProps } from "react-router-dom";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { Icon } from "../_components/Icon.tsx";
import { EmptyPage } from "../_screens/EmptyPage.tsx";
import { Window } from "../_screens/Window.tsx";
import pageStyles from "./MainPage.module.css";
import styles from "./MainVerticalNav.module.css";

/** The preferences fill the whole window. Closing them leads back to where the user came from. */
export function SettingsPage({ location }: RouteComponentProps) {
  const returnPath = new URLSearchParams(location.search).get("returnPath") ?? "/main";
  return (
    <Window className="frame" data-location={location.pathname}>
      <nav className={styles.nav} aria-label="Preferences">
        <Link
          {...getElTrackAttrs("SettingsClose1")}
          to={returnPath}
          className={styles.close}
          aria-label="Close Preferences"
        >
          <Icon of={X} size={20} />
        </Link>
      </nav>
      <div className={pageStyles.sheet}>
        <EmptyPage icon={Settings} title="Preferences" />
      </div>
    </Window>
  );
}
