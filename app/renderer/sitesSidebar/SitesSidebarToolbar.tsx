/*
 * Renders two icon checkboxes that keep no state of their own. The one for sorting reads the store
 * and changes it through `act`, while the one for collapsing gets its value and its callback from
 * the parent.
 */
import { observer } from "mobx-react-lite";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { Tooltip } from "../_components/feedback/Tooltip.tsx";
import { ClockIcon, DoubleCaretIcon } from "../_components/icons/icons.tsx";
import { IconCheckbox } from "../_components/inputs/IconCheckbox.tsx";
import { $sidebar } from "../_stores/firstStores.ts";
import { act } from "./withActions.ts";
import styles from "./SitesSidebar.module.css";

interface SitesSidebarToolbarProps {
  collapsed: boolean;
  /**
   * Gets the state to change to, not a request to flip the current one: true collapses the
   * sidebar. It is passed to the checkbox directly as `onChange`.
   */
  toggleSidebarCollapsed: (collapsed: boolean) => void;
}

/** The switches for the order of the sites and for the width of the sidebar. */
export const SitesSidebarToolbar = observer(function SitesSidebarToolbar(props: SitesSidebarToolbarProps) {
  const { collapsed, toggleSidebarCollapsed } = props;
  // Only the first switch is wrapped in `expandedOnly`. The second one must remain available in a
  // collapsed sidebar, as it is also the way to expand it.
  return (
    <div className={styles.toolbar}>
      <span className={styles.expandedOnly}>
        <Tooltip content="Sort by recently started sites" position="bottom">
          <IconCheckbox
            {...getElTrackAttrs("SiteSortRecent")}
            icon={<ClockIcon />}
            aria-label="Sort by recently started sites"
            checked={$sidebar.sortSitesByLastStarted}
            onChange={(checked) => act(({ setSortSitesByLastStarted }) => setSortSitesByLastStarted(checked))}
          />
        </Tooltip>
      </span>
      <span className={styles.collapse}>
        <IconCheckbox
          {...getElTrackAttrs("SitebarToggle")}
          icon={<DoubleCaretIcon />}
          aria-label="Collapse the sidebar"
          checked={collapsed}
          onChange={toggleSidebarCollapsed}
        />
      </span>
    </div>
  );
});
