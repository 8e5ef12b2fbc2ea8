import { dropTargetForElements } from "@atlaskit/pragmatic-drag-and-drop/adapter/element-adapter";
import { useState } from "react";
import type { SiteGroup } from "../../_graphql/answers.ts";
import { act } from "../withActions.ts";
import { createRefCallback } from "./createRefCallback.ts";
import { DndTypes, type DraggedItem, getDraggedItem, useDragState } from "./dragState.ts";
import { useLatest } from "../../_hooks/useLatest.ts";

/** The sides of a group where a dragged group would land. As an attribute, `[data-x~="top"]` finds both forms. */
export type GroupBorderClass = "top" | "bottom" | "top bottom";

/** Lets the user drop another group on this one. */
export function useSiteListGroupDrop(group: SiteGroup) {
  const latest = useLatest(group);
  const [groupDropRef] = useState(() =>
    createRefCallback((element) =>
      dropTargetForElements({
        element,
        canDrop: ({ source }) => getDraggedItem(source)?.type === DndTypes.SITEGROUP,
        getData: () => ({ groupId: latest.current.id }),
        onDrop: ({ source }) => {
          const item = getDraggedItem(source);
          const { index } = latest.current;
          if (item?.type === DndTypes.SITEGROUP && item.index !== index) {
            act(({ moveGroupToIndex }) => moveGroupToIndex(item.id, index, "drag_and_drop"));
          }
        },
      }),
    ),
  );
  return {
    isGroupDropTarget: useDragState(
      ({ item, targetId }) => targetId === group.id && item?.type === DndTypes.SITEGROUP && item.id !== group.id,
    ),
    groupDropRef,
    borderClass: useDragState(({ item }) => findLandingSide(item, group)),
  };
}

/** The dragged group takes this one's position. The sidebar shows the highest index at the top. */
function findLandingSide(item: DraggedItem | null, { index }: SiteGroup): GroupBorderClass {
  if (item?.type !== DndTypes.SITEGROUP || item.index > index) return "bottom";
  return item.index < index ? "top" : "top bottom";
}
