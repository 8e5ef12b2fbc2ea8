import { useLayoutEffect, useRef } from "react";

const AREA = "[data-borrows-focus]";
const isInArea = (target: EventTarget | null) => target instanceof Element && target.closest(AREA) !== null;

/**
 * An open menu needs the focus to get key events. But a field below it must not get a blur event, or choosing "Paste"
 * while renaming something would end the renaming. So while a menu is active, this hides focus events between the page
 * and elements marked `data-borrows-focus`. At the end, it restores the focus.
 */
export function useBorrowedFocus(isActive: boolean): void {
  const giveBack = useRef<(() => void) | null>(null);

  // Not in the effect's clean-up: React restores the old focus after running clean-ups, which would undo this.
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
