/*
 * Connects a group's header to the shared drag state. `useDragSource` supplies the refs and
 * publishes the group as the dragged item, and the selectors below read that item back. Thus every
 * group closes during a group drag, but only the one with the matching id counts as dragged.
 */
import type { SiteGroup } from "../../_graphql/answers.ts";
import { DndTypes, useDragState } from "./dragState.ts";
import { useDragSource } from "./useDragSource.ts";

interface GroupDragOptions {
  group: SiteGroup;
  canDrag: boolean;
}

/** Lets the user drag a group. Meanwhile all groups are shown closed. */
export function useSiteListGroupDrag({ group, canDrag }: GroupDragOptions) {
  const { dragRef, previewRef } = useDragSource({
    canDrag,
    getItem: () => ({ type: DndTypes.SITEGROUP, id: group.id, index: group.index }),
  });
  const groupDragInProgress = useDragState(({ item }) => item?.type === DndTypes.SITEGROUP);
  return {
    groupOpen: group.open && !groupDragInProgress,
    groupDragRef: dragRef,
    groupDragPreviewRef: previewRef,
    groupDragInProgress,
    isDragging: useDragState(({ item }) => item?.type === DndTypes.SITEGROUP && item.id === group.id),
  };
}
