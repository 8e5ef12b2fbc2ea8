import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { Tooltip } from "../_components/feedback/Tooltip.tsx";
import { ClockIcon, DoubleCaretIcon } from "../_components/icons/icons.tsx";
import { IconCheckbox } from "../_components/inputs/IconCheckbox.tsx";
import {
  SortSitesByLastStartedDocument,
  useSetSortSitesByLastStartedMutation,
  useSortSitesByLastStartedQuery,
} from "../_graphql/operations.ts";
import styles from "./SitesSidebar.module.css";

interface SitesSidebarToolbarProps {
  collapsed: boolean;
  toggleSidebarCollapsed: (collapsed: boolean) => void;
}

/** The switches for the order of the sites and for the width of the sidebar. */
export function SitesSidebarToolbar({ collapsed, toggleSidebarCollapsed }: SitesSidebarToolbarProps) {
  const sortSitesByLastStarted = useSortSitesByLastStartedQuery().data?.sortSitesByLastStarted ?? false;
  const [setSort] = useSetSortSitesByLastStartedMutation({
    update: (cache, { data }) => {
      const isSorted = Boolean(data?.setSortSitesByLastStarted);
      cache.writeQuery({ query: SortSitesByLastStartedDocument, data: { sortSitesByLastStarted: isSorted } });
    },
  });
  return (
    <div className={styles.toolbar}>
      <span className={styles.expandedOnly}>
        <Tooltip content="Sort by recently started sites" position="bottom">
          <IconCheckbox
            {...getElTrackAttrs("SiteSortRecent")}
            icon={<ClockIcon />}
            aria-label="Sort by recently started sites"
            checked={sortSitesByLastStarted}
            onChange={(checked) => {
              setSort({
                variables: { sortSitesByLastStarted: checked },
                optimisticResponse: { setSortSitesByLastStarted: checked },
              }).catch(reportError);
            }}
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
}
