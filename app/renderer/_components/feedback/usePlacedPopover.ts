import { arrow, autoUpdate, computePosition, flip, hide, offset, shift, type Placement } from "@floating-ui/react";
import { useLayoutEffect, type RefObject } from "react";

export interface Place {
  /** The side of the anchor, and the end that the popover is aligned with. */
  position: Placement;
  /** In pixels: along the edge of the anchor, and away from it. */
  offset: readonly [along: number, away: number];
}

/** Keeps a popover beside the first element in `around`, above the rest of the page and inside the window. */
export function usePlacedPopover(
  isOpen: boolean,
  popover: RefObject<HTMLElement | null>,
  around: RefObject<HTMLElement | null>,
  { position, offset: [along, away] }: Place,
  tail?: RefObject<HTMLElement | null>,
): void {
  useLayoutEffect(() => {
    const element = popover.current;
    const anchor = around.current?.firstElementChild;
    if (!element || !anchor) return;
    if (!isOpen) return element.hidePopover();

    const middleware = [offset({ mainAxis: away, crossAxis: along }), flip(), shift({ padding: 4 }), hide()];
    if (tail?.current) middleware.push(arrow({ element: tail.current, padding: 10 }));
    const place = async () => {
      const { x, y, placement, middlewareData } = await computePosition(anchor, element, {
        placement: position,
        strategy: "fixed",
        middleware,
      });
      element.style.left = `${x}px`;
      element.style.top = `${y}px`;
      element.dataset.side = placement.split("-")[0];
      element.toggleAttribute("data-away", middlewareData.hide?.referenceHidden === true);
      if (tail?.current && middlewareData.arrow) {
        const { x: left, y: top } = middlewareData.arrow;
        tail.current.style.left = left === undefined ? "" : `${left}px`;
        tail.current.style.top = top === undefined ? "" : `${top}px`;
      }
    };
    element.showPopover();
    return autoUpdate(anchor, element, () => void place());
  }, [isOpen, popover, around, tail, position, along, away]);
}
