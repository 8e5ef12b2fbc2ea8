import { useEffect, useLayoutEffect, useRef, type KeyboardEvent } from "react";
import { Text } from "../_components/text/Text.tsx";
import { AddonContent } from "../_page/AddonContent.tsx";
import { ErrorBoundaryDialog } from "../_page/ErrorBoundaryDialog.tsx";
import { useSiteGroupsQuery, useSiteListSitesQuery } from "../_graphql/operations.ts";
import { CreateSiteGroup } from "./CreateSiteGroup.tsx";
import { CreateSiteGroupCTA } from "./CreateSiteGroupCTA.tsx";
import { moveFocus } from "./moveFocus.ts";
import styles from "./SiteList.module.css";
import { SiteListGroup } from "./SiteListGroup.tsx";
import type { SelectionProps } from "./SitesSidebar.tsx";

/** Where the list was when another screen took its place. */
let lastScrollTop = 0;

/** The groups of sites, with what people and add-ons put above and below them. */
export function SiteList(selection: SelectionProps) {
  const { data: groupsData, error } = useSiteGroupsQuery();
  const { data: sitesData } = useSiteListSitesQuery();
  const area = useRef<HTMLElement>(null);
  const isLoaded = groupsData !== undefined && sitesData !== undefined;

  useLayoutEffect(() => {
    if (isLoaded) area.current?.scrollTo({ top: lastScrollTop });
  }, [isLoaded]);

  useEffect(() => {
    const dismissTooltip = (event: MouseEvent) => {
      if (!document.getElementById("tooltipMigration") || !event.composedPath().includes(area.current!)) return;
      window.dispatchEvent(new CustomEvent("dismissTooltipMigration"));
    };
    window.addEventListener("click", dismissTooltip);
    return () => window.removeEventListener("click", dismissTooltip);
  }, []);

  if (error) {
    return (
      <div className={styles.failed} role="alert">
        <Text>Error, could not load sites.</Text>
        <Text dimmed>{error.message}</Text>
      </div>
    );
  }
  // Takes the space, so that the bar below the list stays in its place.
  if (!isLoaded) return <div className={styles.area} />;

  const { sites, sortSitesByLastStarted } = sitesData;
  const groups = groupsData.siteGroups.toSorted((a, b) => b.index - a.index);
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
            groups={groupsData.siteGroups}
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
}
