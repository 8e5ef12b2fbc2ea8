/*
 * Makes an element draggable and draws a custom picture next to the pointer. The options go into
 * `latest`, the drag library's callbacks read them from there, and so the registration made once
 * per element still sees the newest values. Both refs share the variable `preview`: one stores the
 * element in it, and the other's handler copies that element when a drag begins.
 */
import { draggable } from "@atlaskit/pragmatic-drag-and-drop/adapter/element-adapter";
import { pointerOutsideOfPreview } from "@atlaskit/pragmatic-drag-and-drop/utils/pointer-outside-of-preview";
import { setCustomNativeDragPreview } from "@atlaskit/pragmatic-drag-and-drop/utils/set-custom-native-drag-preview";
import { useState } from "react";
import { createRefCallback } from "./createRefCallback.ts";
import type { DraggedItem } from "./dragState.ts";
import { useLatest } from "../../_hooks/useLatest.ts";

interface DragSourceOptions {
  canDrag: boolean;
  /** Called when the drag starts. */
  getItem: () => DraggedItem;
}

/** Returns a ref for the element that the user can drag, and one for the picture that the pointer carries meanwhile. */
export function useDragSource(options: DragSourceOptions) {
  const latest = useLatest(options);
  // The state initializer runs once, so the refs keep their identity and React doesn't detach and
  // attach them on each render.
  const [refs] = useState(() => {
    let preview: HTMLElement | null = null;
    return {
      dragRef: createRefCallback((element) =>
        draggable({
          element,
          canDrag: () => latest.current.canDrag,
          getInitialData: () => ({ ...latest.current.getItem() }),
          onGenerateDragPreview: ({ nativeSetDragImage }) => {
            if (preview) showPreview(preview, nativeSetDragImage);
          },
        }),
      ),
      // React passes null when the element goes away; the browser's own drag picture is then left
      // alone.
      previewRef: (element: HTMLElement | null) => {
        preview = element;
      },
    };
  });
  return refs;
}

function showPreview(preview: HTMLElement, nativeSetDragImage: DataTransfer["setDragImage"] | null): void {
  setCustomNativeDragPreview({
    nativeSetDragImage,
    getOffset: pointerOutsideOfPreview({ x: "8px", y: "10px" }),
    render: ({ container }) => {
      // The copy goes into the library's container, so the element that React manages stays where
      // it is. It is unhidden because the original may be hidden.
      const copy = preview.cloneNode(true) as HTMLElement;
      copy.hidden = false;
      container.append(copy);
    },
  });
}
