/*
 * Makes a group accept dragged sites. The drop handler passes their ids to `dropSites` with the
 * group as it is at that moment, while the drag state tells whether to highlight the group.
 */
import { dropTargetForElements } from "@atlaskit/pragmatic-drag-and-drop/adapter/element-adapter";
import { useState } from "react";
import type { SiteGroup } from "../../_graphql/answers.ts";
import { createRefCallback } from "./createRefCallback.ts";
import { DndTypes, getDraggedItem, useDragState } from "./dragState.ts";
import { dropSites } from "./dropSites.ts";
import { useLatest } from "../../_hooks/useLatest.ts";

/** Lets the user drop sites on a group. */
export function useSiteListSiteDrop(group: SiteGroup) {
  const latest = useLatest(group);
  const [siteDropRef] = useState(() =>
    createRefCallback((element) =>
      dropTargetForElements({
        element,
        // Dragged groups are refused here, as they have a drop hook of their own.
        canDrop: ({ source }) => getDraggedItem(source)?.type === DndTypes.SITE,
        getData: () => ({ groupId: latest.current.id }),
        onDrop: ({ source }) => {
          const item = getDraggedItem(source);
          if (item?.type === DndTypes.SITE) dropSites(item.ids, latest.current);
        },
      }),
    ),
  );
  // Highlights only a drop that would change something. For a group with sites a and b, dragging a
  // gives false, but dragging a and c gives true because of c.
  const isSiteDropTarget = useDragState(
    ({ item, targetId }) =>
      targetId === group.id && item?.type === DndTypes.SITE && item.ids.some((id) => !group.siteIds.includes(id)),
  );
  return { isSiteDropTarget, siteDropRef };
}
