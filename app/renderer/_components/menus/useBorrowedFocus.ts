import { useLayoutEffect, useRef } from "react";

const AREA = "[data-borrows-focus]";
const isInArea = (target: EventTarget | null) => target instanceof Element && target.closest(AREA) !== null;

/**
 * Menus take the focus to hear keys, yet a field below one must not think that it was left: choosing "Paste" while a
 * name is being edited would end the editing. So while a menu is active the page does not hear of the focus going into
 * elements marked `data-borrows-focus` or coming back from them, and at the end it returns to where it was.
 */
export function useBorrowedFocus(isActive: boolean): void {
  const giveBack = useRef<(() => void) | null>(null);

  // Not in the effect's clean-up: React puts the focus back to where it was before that ran.
  useLayoutEffect(() => {
    if (isActive) giveBack.current ??= borrowFocus();
    else endLoan(giveBack);
  }, [isActive]);
  useLayoutEffect(() => () => endLoan(giveBack), []);
}

function endLoan(giveBack: { current: (() => void) | null }): void {
  giveBack.current?.();
  giveBack.current = null;
}

function borrowFocus(): () => void {
  const lender = document.activeElement;
  const hide = (event: FocusEvent) => {
    if (isInArea(event.relatedTarget) && !isInArea(event.target)) event.stopImmediatePropagation();
  };
  const types = ["blur", "focusout", "focus", "focusin"] as const;
  for (const type of types) window.addEventListener(type, hide, true);

  return () => {
    const borrower = document.activeElement;
    if (borrower instanceof HTMLElement && isInArea(borrower)) {
      if (lender instanceof HTMLElement && lender !== document.body) lender.focus({ preventScroll: true });
      else borrower.blur();
    }
    for (const type of types) window.removeEventListener(type, hide, true);
  };
}
