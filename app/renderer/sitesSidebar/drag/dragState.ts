import { monitorForElements } from "@atlaskit/pragmatic-drag-and-drop/adapter/element-adapter";
import { useSyncExternalStore } from "react";

export const DndTypes = { SITE: "site", SITEGROUP: "sitegroup" } as const;

/** What the user drags. It stays the same until they drop it. */
export type DraggedItem =
  | { type: typeof DndTypes.SITE; ids: readonly string[] }
  | { type: typeof DndTypes.SITEGROUP; id: string; index: number };

interface DragState {
  item: DraggedItem | null;
  /** The group that the pointer is over. Null if the group can't take the item. */
  targetId: string | null;
  /** Sites that were just dropped, until the list shows them in their new group. */
  droppedSites: readonly string[];
}

let state: DragState = { item: null, targetId: null, droppedSites: [] };
const listeners = new Set<() => void>();

function change(changes: Partial<DragState>): void {
  state = { ...state, ...changes };
  for (const listener of listeners) listener();
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** `select` must return a plain value, because a component only renders again when that has changed. */
export function useDragState<Value extends string | number | boolean>(select: (state: DragState) => Value): Value {
  return useSyncExternalStore(subscribe, () => select(state));
}

export function setDroppedSites(droppedSites: readonly string[]): void {
  change({ droppedSites });
}

// The dragged element may disappear before the drop, for example when the list scrolls. So it can't tell about the end.
monitorForElements({
  canMonitor: ({ source }) => getDraggedItem(source) !== null,
  onDragStart: ({ source }) => change({ item: getDraggedItem(source) }),
  onDropTargetChange: ({ location }) => {
    const groupId = location.current.dropTargets[0]?.data.groupId;
    change({ targetId: typeof groupId === "string" ? groupId : null });
  },
  onDrop: () => change({ item: null, targetId: null }),
});

/** Returns null if something else is being dragged. */
export function getDraggedItem({ data }: { data: Record<string, unknown> }): DraggedItem | null {
  return data.type === DndTypes.SITE || data.type === DndTypes.SITEGROUP ? (data as unknown as DraggedItem) : null;
}
