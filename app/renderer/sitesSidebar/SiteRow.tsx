/*
 * Renders a site as a list item with a lamp beside a link. The row and the lamp are separate
 * observers that read the site themselves, so a change of its observable status updates them
 * without the parent. `getSiteStatusClass` reduces the status to a few classes, which decide the
 * styling, the status text and the kind of lamp. A click on the link only reports the id through
 * `onSelect`, while the lamp calls the start or stop action directly.
 */
import { observer } from "mobx-react-lite";
import { ANALYTICS_LOCATION } from "../../shared/analytics/analyticsLocation.ts";
import { siteStatusText } from "../../shared/helpers/siteStatusText.ts";
import { handleStartSite } from "../_actions/handleStartSite.ts";
import { handleStopSite } from "../_actions/handleStopSite.ts";
import { PlayIcon, StopIcon, WarningIcon } from "../_components/icons/icons.tsx";
import { SpinnerIcon } from "../_components/icons/SpinnerIcon.tsx";
import { Text } from "../_components/text/Text.tsx";
import type { SiteStore } from "../_stores/SiteStore.ts";
import { getSiteStatusClass } from "../_helpers/getSiteStatusClass.ts";
import styles from "./SiteRow.module.css";

interface SiteRowProps {
  site: SiteStore;
  isSelected: boolean;
  onSelect: (siteId: string) => void;
}

/** A site with its status lamp. A click on the lamp starts or stops the site. */
export const SiteRow = observer(function SiteRow({ site, isSelected, onSelect }: SiteRowProps) {
  const { id, name, siteStatus } = site;
  const statusClass = getSiteStatusClass(siteStatus);
  return (
    <li className={styles.row} data-status={statusClass} data-selected={isSelected}>
      <Lamp site={site} />
      {/* A router link would re-render every row each time the window navigates. */}
      <a
        href={`#/main/site-info/${id}`}
        className={styles.link}
        aria-current={isSelected ? "page" : undefined}
        onClick={(event) => {
          // Keeps the browser from following the link on a click, so it is up to `onSelect` what
          // happens. The `href` is still needed to make the element a real link that the keyboard
          // can reach.
          event.preventDefault();
          onSelect(id);
        }}
      >
        <span className={styles.name}>
          <Text tag="span" ellipsis>
            {name}
          </Text>
        </span>
        {statusClass === "Processing" && <span className={styles.state}>{siteStatusText(siteStatus)}…</span>}
      </a>
    </li>
  );
});

/**
 * Placed next to the link and not inside it, so that starting or stopping a site doesn't select it
 * too.
 */
const Lamp = observer(function Lamp({ site }: { site: SiteStore }) {
  const { id, name, siteStatus } = site;
  // There is no default case, so a class added to `getSiteStatusClass` needs a case here to get a
  // lamp.
  switch (getSiteStatusClass(siteStatus)) {
    // A plain span without a click handler, so a site can't be started or stopped here while it is
    // changing.
    case "Processing":
      return (
        <span className={styles.lamp}>
          <SpinnerIcon />
        </span>
      );
    case "Error":
      return (
        <span className={styles.lamp}>
          <WarningIcon />
        </span>
      );
    // The button contains no text, so the label has to name both action and site: "Stop Shop" for
    // a site called "Shop".
    case "Running":
      return (
        <button
          type="button"
          className={styles.lamp}
          aria-label={`Stop ${name}`}
          onClick={() => void handleStopSite({ id }, ANALYTICS_LOCATION.SIDEBAR)}
        >
          <span className={styles.light} />
          <StopIcon size={12} />
        </button>
      );
    // The button keeps no state of its own. Once the status of the site changes, the switch picks
    // another lamp.
    case "Gray":
      return (
        <button
          type="button"
          className={styles.lamp}
          aria-label={`Start ${name}`}
          onClick={() => void handleStartSite({ id }, ANALYTICS_LOCATION.SIDEBAR)}
        >
          <span className={styles.light} />
          <PlayIcon size={12} />
        </button>
      );
  }
});
