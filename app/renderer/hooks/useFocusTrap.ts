import { useEffect, useEffectEvent, type RefObject } from "react";

interface FocusTrap {
  ref: RefObject<HTMLElement | null>;
  isActive: boolean;
  /** CSS selector of the element that gets the focus when the trap ends. */
  returnFocusTo?: string;
  /** Time until the container has opened and can take the focus, in milliseconds. */
  transitionTime?: number;
}

const focusable = 'button, [href], input, select, textarea, [tabindex]:not([tabindex="-1"])';

/** Called for each key press, because the content of the container may change. */
function findFocusable(container: HTMLElement | null): HTMLElement[] {
  const elements = [...(container?.querySelectorAll<HTMLElement>(focusable) ?? [])];
  return elements.filter(
    (element) => !element.hasAttribute("disabled") && getComputedStyle(element).visibility !== "hidden",
  );
}

/** Keeps the focus inside an open drawer when the user presses Tab. */
export function useFocusTrap({ ref, isActive, returnFocusTo = "", transitionTime = 100 }: FocusTrap): void {
  const returnFocus = useEffectEvent(() => {
    if (returnFocusTo) document.querySelector<HTMLElement>(returnFocusTo)?.focus();
  });

  useEffect(() => {
    if (!isActive) return;
    const timer = setTimeout(() => findFocusable(ref.current)[0]?.focus(), transitionTime);
    const wrap = (event: KeyboardEvent) => {
      if (event.key !== "Tab") return;
      const elements = findFocusable(ref.current);
      const [last, next] = event.shiftKey ? [elements[0], elements.at(-1)] : [elements.at(-1), elements[0]];
      if (!next || document.activeElement !== last) return;
      event.preventDefault();
      next.focus();
    };
    document.addEventListener("keydown", wrap);
    return () => {
      clearTimeout(timer);
      document.removeEventListener("keydown", wrap);
      returnFocus();
    };
  }, [ref, isActive, transitionTime]);
}
