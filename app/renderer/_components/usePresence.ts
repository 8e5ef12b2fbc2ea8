import { useEffect, useState, type RefObject } from "react";

/** Returns true until the closing transitions have ended, so that the element is still rendered while it fades out. */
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
