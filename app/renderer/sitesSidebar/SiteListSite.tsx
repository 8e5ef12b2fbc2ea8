/*
 * Renders one row with its lamp, its link and the picture for dragging. What a press, a click or
 * the menu does to the selection is left to `gestures`, which gets the site and the event; the
 * row's own state is just whether its menu is open. On mouse down, the result of `gestures.press`
 * goes straight to the drag hook, so the hook has it before a drag can begin. The memo works
 * because rows outside the selection get the same empty array each time, so a change of the
 * selection doesn't render them again.
 */
import { memo, useState, type MouseEvent } from "react";
import { ANALYTICS_LOCATION } from "../../shared/analytics/analyticsLocation.ts";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { DateUtils } from "../../shared/helpers/DateUtils.ts";
import { siteStatusText } from "../../shared/helpers/siteStatusText.ts";
import { openSite } from "../_actions/openSite.ts";
import { Text } from "../_components/text/Text.tsx";
import { getSiteStatusClass } from "../_helpers/getSiteStatusClass.ts";
import type { ListedSite } from "../_graphql/answers.ts";
import { SiteListSiteDragPreview } from "./drag/SiteListSiteDragPreview.tsx";
import { useSiteListSiteDrag } from "./drag/useSiteListSiteDrag.ts";
import { SiteLamp } from "./SiteLamp.tsx";
import styles from "./SiteListSite.module.css";
import type { RowGestures } from "./useRowGestures.ts";

interface SiteListSiteProps {
  site: ListedSite;
  /** The selection if this site is part of it, otherwise empty. */
  selectedSites: readonly string[];
  showLastStarted: boolean;
  canDrag: boolean;
  /** Whether the Tab key stops here. The arrow keys lead to the other rows. */
  isTabStop: boolean;
  gestures: RowGestures;
}

/** A site's row in the sidebar, which leads to the site's page. */
export const SiteListSite = memo(function SiteListSite(props: SiteListSiteProps) {
  const { site, selectedSites, showLastStarted, canDrag, isTabStop, gestures } = props;
  const { id, name, status, siteLastStartedTimestamp } = site;
  const [hasMenu, setHasMenu] = useState(false);
  const drag = useSiteListSiteDrag({ site, selectedSites, canDrag });
  // The length is enough, because the list is empty for a row outside the selection. With a and b
  // selected, both of their rows get a and b, and the row of c gets nothing.
  const isSelected = selectedSites.length > 0;
  const statusClass = getSiteStatusClass(status);
  // Used for the lamp and the link alike. With 0 the Tab key reaches an element; with -1 only a
  // click or a script can focus it.
  const tabIndex = isTabStop ? 0 : -1;

  // The coordinates are read in the parameter list, before the wait for the menu items.
  const openMenu = async ({ clientX: x, clientY: y }: MouseEvent) => {
    const items = await gestures.createMenu(site);
    // The mark on the row is set only after this check, because nothing but `onClose` removes it,
    // and that needs a menu that was opened.
    if (items.length === 0) return;
    setHasMenu(true);
    window.desktopShell.popupMenu(items, { x, y, onClose: () => setHasMenu(false) });
  };

  return (
    <div
      ref={drag.dragRef}
      className={styles.row}
      data-status={statusClass}
      data-selected={isSelected}
      data-menu={hasMenu}
      data-dragged={drag.isDragging || drag.isDropping}
      onMouseDown={(event) => drag.dragOnMouseDown(gestures.press(id, event))}
      onClick={(event) => gestures.click(id, event)}
      onDoubleClick={() => {
        // By now both single clicks have gone through `gestures.click`, so this comes on top of
        // what they did. In any status other than "running", a double click adds nothing.
        if (status === "running") openSite(id, ANALYTICS_LOCATION.SIDEBAR).catch(reportError);
      }}
      onContextMenu={(event) => {
        // This has to happen while the event is being dispatched. After the `await` in `openMenu`
        // it would be too late to hold back the browser's own menu.
        event.preventDefault();
        event.stopPropagation();
        openMenu(event).catch(reportError);
      }}
    >
      <SiteListSiteDragPreview ref={drag.dragPreviewRef} site={site} sitesToDrag={drag.sitesToDrag} />
      <SiteLamp site={site} tabIndex={tabIndex} />
      {/* A router link would re-render every row each time the window navigates. */}
      <a
        {...getElTrackAttrs("SiteSelectedGoto", id)}
        href={`#/main/site-info/${id}`}
        className={styles.link}
        tabIndex={tabIndex}
        draggable={false}
        data-site-id={id}
        data-site-name={name}
        aria-current={isSelected ? "page" : undefined}
      >
        <span className={styles.name}>
          <Text tag="span" ellipsis>
            {name}
          </Text>
        </span>
        {showLastStarted && siteLastStartedTimestamp && (
          <span className={styles.note}>{DateUtils.formatAsTodayThisYearAndHistorical(siteLastStartedTimestamp)}</span>
        )}
        {statusClass === "Processing" && status !== "processing" && (
          <span className={styles.note}>{siteStatusText(status)}…</span>
        )}
      </a>
    </div>
  );
});
