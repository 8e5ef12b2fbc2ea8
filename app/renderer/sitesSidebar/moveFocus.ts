/*
 * Handles key presses for the whole list. Space on a site becomes a click; the arrow keys, Home
 * and End move the focus among the visible lines, and Shift with an arrow also changes the
 * selection.
 */
import type { KeyboardEvent } from "react";
import type { SelectionProps } from "./SitesSidebar.tsx";

/** The headers of the groups and the sites. */
const LINES = "[aria-expanded][aria-controls], [data-site-id]";

/** Lets the keyboard move through the list, and select sites with the Shift key on the way. */
export function moveFocus(event: KeyboardEvent, { selectedSites, selectSites }: SelectionProps): void {
  const target = event.target as HTMLElement;
  if (event.key === " " && target.dataset.siteId) {
    event.preventDefault();
    const { ctrlKey, shiftKey, metaKey } = event;
    // The modifier keys are passed on so that the click selects as a real one would. Its `detail`
    // is 0, which `useRowGestures` takes as a click without a preceding press.
    target.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true, ctrlKey, shiftKey, metaKey }));
    return;
  }

  // Lines that aren't visible are left out, so the focus skips them.
  const lines = [...event.currentTarget.querySelectorAll<HTMLElement>(LINES)].filter((line) =>
    line.checkVisibility({ visibilityProperty: true }),
  );
  // The focus may also be on a control beside the line, within the same parent. If nothing
  // matches, the index is -1 and the down arrow goes to the first line.
  const current = lines.findIndex((line) => line === target || line.parentElement?.contains(target));
  const next = findNext(event.key, lines, current);
  // Other keys, and arrows at either end of the list, keep their normal effect.
  if (!next) return;
  event.preventDefault();
  next.focus();

  const [from, to] = [target.dataset.siteId, next.dataset.siteId];
  if (!event.shiftKey || !event.key.startsWith("Arrow") || !from || !to) return;
  // Going back takes the sites out again.
  const isBack = selectedSites.includes(from) && selectedSites.includes(to);
  // With a selected, moving from a to b gives a and b. Moving back from b to a finds both selected
  // and drops b, leaving a.
  selectSites(isBack ? selectedSites.filter((id) => id !== from) : [...new Set([...selectedSites, from, to])]);
}

function findNext(key: string, lines: readonly HTMLElement[], current: number): HTMLElement | undefined {
  switch (key) {
    case "ArrowDown":
      return lines[current + 1];
    case "ArrowUp":
      return lines[current - 1];
    case "Home":
      return lines[0];
    case "End":
      return lines.at(-1);
    default:
      return undefined;
  }
}
