/*
 * Shows one group as a section that folds, can be dragged and takes dropped groups and sites. The
 * drag and drop hooks supply refs and flags, the group's sites are picked from the list of all
 * sites, and both end up in the header and the rows. The outer section is the drop target for
 * groups, while the frame inside it is what gets dragged and where sites are dropped. The
 * `renaming` state is kept here and not in the header, because it also blocks dragging and changes
 * how the accordion reacts to clicks.
 */
import { useCallback, useMemo, useState } from "react";
import { AccordionItem } from "../_components/lists/AccordionItem.tsx";
import type { ListedSite, SiteGroup } from "../_graphql/answers.ts";
import { SiteListGroupDragPreview } from "./drag/SiteListGroupDragPreview.tsx";
import { useSiteListGroupDrag } from "./drag/useSiteListGroupDrag.ts";
import { useSiteListGroupDrop } from "./drag/useSiteListGroupDrop.ts";
import { useSiteListSiteDrop } from "./drag/useSiteListSiteDrop.ts";
import { act } from "./withActions.ts";
import styles from "./SiteListGroup.module.css";
import { SiteListGroupHeader } from "./SiteListGroupHeader.tsx";
import { SiteListRows } from "./SiteListRows.tsx";
import type { SelectionProps } from "./SitesSidebar.tsx";
import { sortGroup } from "./sortSites.ts";
import { useStarredSiteGroupTooltipMigration } from "./useStarredSiteGroupTooltipMigration.tsx";

interface SiteListGroupProps extends SelectionProps {
  group: SiteGroup;
  groups: readonly SiteGroup[];
  /** True for the only group. Nothing can be dragged then. */
  noHeader: boolean;
  /** The sites of all groups. */
  sites: readonly ListedSite[];
  sortSitesByLastStarted: boolean;
}

/** A group of sites that can be folded, dragged and renamed. */
export function SiteListGroup(props: SiteListGroupProps) {
  // Each prop that isn't taken out by name here ends up in `selection` and is spread into the
  // rows.
  const { group, groups, noHeader, sites, sortSitesByLastStarted, ...selection } = props;
  const { id, siteIds, open } = group;
  const [renaming, setRenaming] = useState(false);
  const drag = useSiteListGroupDrag({ group, canDrag: !noHeader && !renaming });
  const { isGroupDropTarget, groupDropRef, borderClass } = useSiteListGroupDrop(group);
  const { isSiteDropTarget, siteDropRef } = useSiteListSiteDrop(group);
  const { containerProps } = useStarredSiteGroupTooltipMigration(group);

  // `siteIds` only decides membership, while the order comes from `sortGroup`. With the ids c and
  // a and the sites a, b and c, it receives a and c. An id without a listed site is skipped, and a
  // group without any match shows the note about having no sites.
  const members = useMemo(() => {
    const ids = new Set(siteIds);
    return sortGroup(
      sites.filter((site) => ids.has(site.id)),
      sortSitesByLastStarted,
    );
  }, [siteIds, sites, sortSitesByLastStarted]);

  // Taken out so that the callback below depends on this function alone and not on the whole
  // `drag` object.
  const { groupDragRef } = drag;
  // Two hooks need the same element. The callback has to stay the same between renders, because
  // React calls a changed ref with null and then with the element again, which would reset both
  // refs each time.
  const frameRef = useCallback(
    (element: HTMLElement | null) => {
      groupDragRef(element);
      siteDropRef(element);
    },
    [groupDragRef, siteDropRef],
  );

  // Inverts the flag stored in the group, whereas the accordion shows `groupOpen` from the drag
  // hook.
  const toggle = () => act(({ setGroupOpen }) => setGroupOpen(id, !open));

  return (
    <section ref={groupDropRef} className={styles.group} data-landing={isGroupDropTarget ? borderClass : undefined}>
      <div ref={frameRef} className={styles.frame} data-target={isSiteDropTarget} data-dragged={drag.isDragging}>
        <SiteListGroupDragPreview ref={drag.groupDragPreviewRef} group={group} />
        <AccordionItem
          header={
            <SiteListGroupHeader
              group={group}
              renaming={renaming}
              setRenaming={setRenaming}
              container={containerProps}
            />
          }
          label={group.name}
          opened={drag.groupOpen}
          onToggle={toggle}
          clickArea={renaming ? "caret" : "header"}
          hideCaret={renaming || isSiteDropTarget}
          noHeader={noHeader}
        >
          {members.length === 0 ? (
            <p className={styles.none}>No sites in this group</p>
          ) : (
            <SiteListRows
              {...selection}
              sites={members}
              showLastStarted={sortSitesByLastStarted}
              canDrag={!noHeader}
              isFolded={!noHeader && !drag.groupOpen}
              groups={groups}
            />
          )}
        </AccordionItem>
      </div>
    </section>
  );
}
