export interface Rectangle {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

const MARGIN = 4;

/**
 * Returns the top left corner of a menu below or beside its anchor. If there is no room, the menu goes to the other
 * side, or ends where its anchor ends. If it still doesn't fit, it is moved into the window.
 */
export function placeMenu(
  anchor: Rectangle,
  side: "below" | "beside",
  menu: { width: number; height: number },
  window: { width: number; height: number },
): { left: number; top: number } {
  const inside = (start: number, size: number, room: number) => Math.max(MARGIN, Math.min(start, room - size - MARGIN));
  const fits = (start: number, size: number, room: number) => start >= MARGIN && start + size <= room - MARGIN;

  let left = side === "below" ? anchor.left : anchor.right;
  let top = side === "below" ? anchor.bottom : anchor.top;
  if (side === "below" && !fits(top, menu.height, window.height)) {
    const above = anchor.top - menu.height;
    if (fits(above, menu.height, window.height)) top = above;
  }
  if (side === "below" && !fits(left, menu.width, window.width)) {
    const endingTogether = anchor.right - menu.width;
    if (fits(endingTogether, menu.width, window.width)) left = endingTogether;
  }
  if (side === "beside" && !fits(left, menu.width, window.width)) {
    const before = anchor.left - menu.width;
    if (fits(before, menu.width, window.width)) left = before;
  }
  return { left: inside(left, menu.width, window.width), top: inside(top, menu.height, window.height) };
}

/** The anchor for a menu below `element`. The offset moves the menu along the element and away from it. */
export function anchorAt(element: Element, [along, away]: readonly [number, number] = [0, 4]): Rectangle {
  const { left, top, right, bottom } = element.getBoundingClientRect();
  return { left: left + along, top: top - away, right: right + along, bottom: bottom + away };
}
