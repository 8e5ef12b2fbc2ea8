import { useEffect, useEffectEvent, type RefObject } from "react";

/** Closes something that is open when the user clicks or moves the focus to any other place. */
export function useCloseOnFocusOutside(
  container: RefObject<HTMLElement | null>,
  onFocusOutside: () => void,
  isOpen: boolean,
  /** CSS selectors of elements outside that don't close it, such as the button that opened it. */
  alsoExclude: string | readonly string[] = [],
): void {
  const handle = useEffectEvent(({ target }: Event) => {
    if (!container.current || !(target instanceof Node)) return;
    const excluded = [alsoExclude].flat().map((selector) => document.querySelector(selector));
    if (![container.current, ...excluded].some((element) => element?.contains(target))) onFocusOutside();
  });

  useEffect(() => {
    if (!isOpen) return;
    const listener = (event: Event) => handle(event);
    document.addEventListener("focus", listener, true);
    document.addEventListener("mousedown", listener);
    return () => {
      document.removeEventListener("focus", listener, true);
      document.removeEventListener("mousedown", listener);
    };
  }, [isOpen]);
}
