import { useState } from "react";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { StopIcon } from "../_components/icons/icons.tsx";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { useSiteListSitesQuery } from "../_graphql/operations.ts";
import styles from "./SitesSidebar.module.css";

/** Counts the running sites and can stop them all. */
export function SitesSidebarStatusBar() {
  const { data } = useSiteListSitesQuery();
  const [stoppingAll, setStoppingAll] = useState(false);
  const runningCount = data?.sites.filter(({ status }) => status === "running").length ?? 0;

  const stopAll = () => {
    setStoppingAll(true);
    ipcAsync("stopAllSites")
      .catch(reportError)
      .finally(() => setStoppingAll(false));
  };

  return (
    <footer className={`${styles.status} ${styles.expandedOnly}`}>
      <span>
        <b>{runningCount}</b> {runningCount === 1 ? "site" : "sites"} running
      </span>
      {runningCount > 0 && (
        <TextButton
          {...getElTrackAttrs("StopAllSites")}
          intent="destructive"
          rightIcon={<StopIcon />}
          disabled={stoppingAll}
          onClick={stopAll}
        >
          Stop all
        </TextButton>
      )}
    </footer>
  );
}
