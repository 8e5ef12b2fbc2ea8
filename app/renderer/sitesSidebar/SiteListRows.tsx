import { memo, useMemo, useRef, useState, type CSSProperties } from "react";
import type { ListedSite, SiteGroup } from "../_graphql/answers.ts";
import { SiteListSite } from "./SiteListSite.tsx";
import styles from "./SiteList.module.css";
import type { SelectionProps } from "./SitesSidebar.tsx";
import { useRowGestures } from "./useRowGestures.ts";
import { useRowsInView } from "./useRowsInView.ts";

interface SiteListRowsProps extends SelectionProps {
  /** From top to bottom. */
  sites: readonly ListedSite[];
  showLastStarted: boolean;
  canDrag: boolean;
  isFolded: boolean;
  /** All groups. When one of them changes, other rows may be in view. */
  groups: readonly SiteGroup[];
}

const nothing: readonly string[] = [];

/** The sites of a group. There may be hundreds, so only the rows in view are rendered. */
export const SiteListRows = memo(function SiteListRows(props: SiteListRowsProps) {
  const { sites, showLastStarted, canDrag, isFolded, groups, selectedSites } = props;
  const list = useRef<HTMLDivElement>(null);
  const siteIds = useMemo(() => sites.map(({ id }) => id), [sites]);
  const { first, end } = useRowsInView(list, { rowCount: sites.length, isFolded, surroundings: groups });
  const gestures = useRowGestures({ ...props, siteIds });
  const [focusedId, setFocusedId] = useState<string | null>(null);
  // Always rendered. Otherwise, scrolling could take away the focus, and other screens couldn't give it back.
  const tabStop = [focusedId, ...selectedSites].find((id) => id && siteIds.includes(id)) ?? siteIds[0];

  return (
    <div
      ref={list}
      role="list"
      className={styles.rows}
      data-count={sites.length}
      style={{ "--count": sites.length } as CSSProperties}
      onFocus={({ target }) => {
        const row = target.closest("[role=listitem]")?.querySelector<HTMLElement>("[data-site-id]");
        setFocusedId(row?.dataset.siteId ?? null);
      }}
      onBlur={({ currentTarget, relatedTarget }) => {
        if (!currentTarget.contains(relatedTarget)) setFocusedId(null);
      }}
    >
      {sites.map((site, index) => {
        const isTabStop = site.id === tabStop;
        // The End key leads to the last row of the last group.
        const isLast = index === sites.length - 1;
        if ((index < first || index >= end) && !isTabStop && !isLast) return null;
        return (
          <div key={site.id} role="listitem" className={styles.row} style={{ "--index": index } as CSSProperties}>
            <SiteListSite
              site={site}
              selectedSites={selectedSites.includes(site.id) ? selectedSites : nothing}
              showLastStarted={showLastStarted}
              canDrag={canDrag}
              isTabStop={isTabStop}
              gestures={gestures}
            />
          </div>
        );
      })}
    </div>
  );
}, hasSameProps);

/** Each change of a site creates new lists for all groups, but most contain the same sites as before. */
function hasSameProps({ sites, ...props }: SiteListRowsProps, { sites: newSites, ...newProps }: SiteListRowsProps) {
  return (
    sites.length === newSites.length &&
    sites.every((site, index) => site === newSites[index]) &&
    Object.entries(newProps).every(([name, value]) => props[name as keyof typeof props] === value)
  );
}
