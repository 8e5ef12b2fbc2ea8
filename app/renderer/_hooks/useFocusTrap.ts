import { useEffect, useEffectEvent, type RefObject } from "react";

interface FocusTrap {
  ref: RefObject<HTMLElement | null>;
  isActive: boolean;
  /** CSS selector of the element that gets the focus when the trap ends. */
  returnFocusTo?: string;
  /** Time until the container has opened and can take the focus, in milliseconds. */
  transitionTime?: number;
  /** For a container that covers the page. It sets the first focus itself, and gets it back from the page behind. */
  coversPage?: boolean;
}

const focusable = "button, [href], input, select, textarea, [tabindex]";

/** Called for each key press, because the content of the container may change. */
function findFocusable(container: HTMLElement | null): HTMLElement[] {
  const elements = [...(container?.querySelectorAll<HTMLElement>(focusable) ?? [])];
  return elements.filter(
    (element) =>
      !element.hasAttribute("disabled") &&
      element.tabIndex >= 0 &&
      element.checkVisibility({ visibilityProperty: true }),
  );
}

/** Keeps the focus inside an open drawer when the user presses Tab. */
export function useFocusTrap({
  ref,
  isActive,
  returnFocusTo = "",
  transitionTime = 100,
  coversPage = false,
}: FocusTrap): void {
  const returnFocus = useEffectEvent(() => {
    if (returnFocusTo) document.querySelector<HTMLElement>(returnFocusTo)?.focus();
  });

  useEffect(() => {
    if (!isActive) return;
    const timer = setTimeout(() => {
      if (!coversPage) findFocusable(ref.current)[0]?.focus();
    }, transitionTime);
    const wrap = (event: KeyboardEvent) => {
      if (event.key !== "Tab") return;
      const elements = findFocusable(ref.current);
      const [last, next] = event.shiftKey ? [elements[0], elements.at(-1)] : [elements.at(-1), elements[0]];
      const isOutside = coversPage && !ref.current?.contains(document.activeElement);
      if (!next || (document.activeElement !== last && !isOutside)) return;
      event.preventDefault();
      next.focus();
    };
    document.addEventListener("keydown", wrap);
    return () => {
      clearTimeout(timer);
      document.removeEventListener("keydown", wrap);
      returnFocus();
    };
  }, [ref, isActive, transitionTime, coversPage]);
}
