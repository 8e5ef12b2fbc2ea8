import { useEffect, useState, type RefObject } from "react";

/** True from opening until the element's leaving transitions have ended, so that it can be drawn while it fades. */
export function usePresence(isOpen: boolean, element: RefObject<Element | null>): boolean {
  const [isPresent, setIsPresent] = useState(isOpen);
  if (isOpen && !isPresent) setIsPresent(true);

  useEffect(() => {
    if (isOpen || !isPresent) return;
    let isLatest = true;
    const transitions = element.current?.getAnimations() ?? [];
    void Promise.allSettled(transitions.map((transition) => transition.finished)).then(() => {
      if (isLatest) setIsPresent(false);
    });
    return () => {
      isLatest = false;
    };
  }, [isOpen, isPresent, element]);

  return isOpen || isPresent;
}
