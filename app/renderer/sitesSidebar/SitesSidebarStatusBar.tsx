/*
 * Shows the number of running sites, and a button to stop them all if there is at least one. The
 * number is counted from the store in each render, while the stopping itself is requested over
 * IPC.
 */
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { StopIcon } from "../_components/icons/icons.tsx";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { $sidebar } from "../_stores/firstStores.ts";
import styles from "./SitesSidebar.module.css";

/** Counts the running sites and can stop them all. */
export const SitesSidebarStatusBar = observer(function SitesSidebarStatusBar() {
  const [stoppingAll, setStoppingAll] = useState(false);
  // Only the exact status counts: two sites that are "running" and one that is "processing" give
  // 2.
  const runningCount = $sidebar.sites.filter(({ status }) => status === "running").length;

  const stopAll = () => {
    setStoppingAll(true);
    // `finally` comes after `catch`, so the button is enabled again after a failure too.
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
});
