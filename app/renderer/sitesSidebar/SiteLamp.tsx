import type { MouseEvent } from "react";
import { ANALYTICS_LOCATION } from "../../shared/analytics/analyticsLocation.ts";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { handleStartSite } from "../_actions/handleStartSite.ts";
import { handleStopSite } from "../_actions/handleStopSite.ts";
import { onFirstClick } from "../_actions/onFirstClick.ts";
import { PlayIcon, StopIcon, WarningIcon } from "../_components/icons/icons.tsx";
import { SpinnerIcon } from "../_components/icons/SpinnerIcon.tsx";
import { getSiteStatusClass } from "../_helpers/getSiteStatusClass.ts";
import type { ListedSite } from "../_graphql/answers.ts";
import styles from "./SiteListSite.module.css";

interface SiteLampProps {
  site: Pick<ListedSite, "id" | "name" | "status">;
  tabIndex: number;
}

/** A site's lamp alone. */
export function SiteLight({ status }: Pick<ListedSite, "status">) {
  const statusClass = getSiteStatusClass(status);
  if (statusClass === "Error") return <WarningIcon />;
  return statusClass === "Processing" ? <SpinnerIcon /> : <span className={styles.light} />;
}

/** Shows what a site is doing. A click starts or stops the site. */
export function SiteLamp({ site: { id, name, status }, tabIndex }: SiteLampProps) {
  const statusClass = getSiteStatusClass(status);
  if (statusClass === "Processing" || statusClass === "Error") {
    return (
      <span className={styles.lamp}>
        <SiteLight status={status} />
      </span>
    );
  }

  const isRunning = statusClass === "Running";
  const toggle = onFirstClick(() => {
    void (isRunning ? handleStopSite : handleStartSite)({ id }, ANALYTICS_LOCATION.SIDEBAR);
  });
  const handleClick = (event: MouseEvent) => {
    // Otherwise, the row would be selected too.
    event.stopPropagation();
    toggle(event);
  };
  return (
    <button
      {...getElTrackAttrs(isRunning ? "SiteSelectedStop" : "SiteSelectedStart", id)}
      type="button"
      tabIndex={tabIndex}
      className={styles.lamp}
      aria-label={`${isRunning ? "Stop" : "Start"} ${name}`}
      onClick={handleClick}
      onDoubleClick={(event) => event.stopPropagation()}
    >
      <SiteLight status={status} />
      {isRunning ? <StopIcon size={12} /> : <PlayIcon size={12} />}
    </button>
  );
}
