/*
 * Renders the scrollable list of the sidebar: the groups from the store between two add-on slots,
 * or only an alert when the store holds an error. The selection props pass through to each group,
 * and a key press anywhere in the list goes to `moveFocus` together with them. The scroll position
 * is kept in a module variable, so it outlasts the component: each scroll writes it, and the next
 * mount reads it.
 */
import { observer } from "mobx-react-lite";
import { useEffect, useLayoutEffect, useRef, type KeyboardEvent } from "react";
import { Text } from "../_components/text/Text.tsx";
import { AddonContent } from "../_page/AddonContent.tsx";
import { ErrorBoundaryDialog } from "../_page/ErrorBoundaryDialog.tsx";
import { $sidebar } from "../_stores/firstStores.ts";
import { CreateSiteGroup } from "./CreateSiteGroup.tsx";
import { CreateSiteGroupCTA } from "./CreateSiteGroupCTA.tsx";
import { moveFocus } from "./moveFocus.ts";
import styles from "./SiteList.module.css";
import { SiteListGroup } from "./SiteListGroup.tsx";
import type { SelectionProps } from "./SitesSidebar.tsx";

/** Where the list was when another screen took its place. */
let lastScrollTop = 0;

/** The groups of sites, with what people and add-ons put above and below them. */
export const SiteList = observer(function SiteList(selection: SelectionProps) {
  const { error, siteGroups, sites, sortSitesByLastStarted } = $sidebar;
  const area = useRef<HTMLElement>(null);

  // A layout effect runs before the browser paints, so the list doesn't show its top for a moment
  // first. While the error is shown there is no `nav`, and the optional call does nothing.
  useLayoutEffect(() => {
    area.current?.scrollTo({ top: lastScrollTop });
  }, []);

  useEffect(() => {
    const dismissTooltip = (event: MouseEvent) => {
      // `composedPath` is fixed when the click is dispatched, so it still contains the list if a
      // handler has since removed the clicked element.
      if (!document.getElementById("tooltipMigration") || !event.composedPath().includes(area.current!)) return;
      window.dispatchEvent(new CustomEvent("dismissTooltipMigration"));
    };
    window.addEventListener("click", dismissTooltip);
    return () => window.removeEventListener("click", dismissTooltip);
  }, []);

  // This return must stay below the hooks, because React needs the same hooks in each render, with
  // or without an error.
  if (error) {
    return (
      <div className={styles.failed} role="alert">
        <Text>Error, could not load sites.</Text>
        <Text dimmed>{error.message}</Text>
      </div>
    );
  }

  // The highest index comes first: groups with the indexes 0, 2 and 1 appear as 2, 1, 0.
  // `toSorted` makes a copy, so rendering doesn't reorder the array in the store.
  const groups = siteGroups.toSorted((a, b) => b.index - a.index);
  const handleKey = (event: KeyboardEvent) => moveFocus(event, selection);
  return (
    <nav
      ref={area}
      id="SiteList"
      className={styles.area}
      aria-label="Site List and Groups"
      onKeyDown={handleKey}
      onScroll={({ currentTarget }) => (lastScrollTop = currentTarget.scrollTop)}
    >
      <div className={styles.content}>
        <CreateSiteGroupCTA />
        <CreateSiteGroup sites={sites} selectSite={selection.selectSite} />
        <ErrorBoundaryDialog fallback={null}>
          <AddonContent hook="SitesSidebar_SiteList:Before" />
        </ErrorBoundaryDialog>
        {groups.map((group) => (
          <SiteListGroup
            key={group.id}
            {...selection}
            group={group}
            groups={siteGroups}
            noHeader={groups.length === 1}
            sites={sites}
            sortSitesByLastStarted={sortSitesByLastStarted}
          />
        ))}
        <ErrorBoundaryDialog fallback={null}>
          <AddonContent hook="SitesSidebar_SiteList" />
        </ErrorBoundaryDialog>
      </div>
    </nav>
  );
});
