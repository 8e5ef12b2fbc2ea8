import { useLayoutEffect, type RefObject } from "react";
import { placeMenu, type Rectangle } from "./placeMenu.ts";

/** Shows a menu above the page at its anchor while `isOpen` is true. The menu is at least as wide as the anchor. */
export function useMenuPlace(
  ref: RefObject<HTMLElement | null>,
  isOpen: boolean,
  anchor: Rectangle,
  side: "below" | "beside",
): void {
  useLayoutEffect(() => {
    const menu = ref.current;
    if (!menu) return;
    if (!isOpen) return menu.hidePopover();
    menu.showPopover();
    menu.style.minWidth = `max(204px, ${anchor.right - anchor.left}px)`;
    const { width, height } = menu.getBoundingClientRect();
    const place = placeMenu(anchor, side, { width, height }, { width: innerWidth, height: innerHeight });
    menu.style.left = `${place.left}px`;
    menu.style.top = `${place.top}px`;
  }, [isOpen, anchor, side, ref]);
}
