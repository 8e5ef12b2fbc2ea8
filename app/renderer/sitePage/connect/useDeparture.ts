import { useEffect, useRef } from "react";

/** How long the drawer needs to leave. */
const DEPARTURE_MS = 500;

interface DepartureOptions {
  siteId: string;
  isShowing: boolean;
  onClose: () => void;
}

/** Closes the drawer once it has done its work, and takes the focus to the site's name in the sidebar. */
export function useDeparture({ siteId, isShowing, onClose }: DepartureOptions) {
  const isOpen = useRef(false);
  useEffect(() => {
    isOpen.current = isShowing;
    // It may also be another site's drawer now.
    return () => void (isOpen.current = false);
  }, [isShowing]);
  return {
    /** For those who had to wait. */
    isStillOpen: () => isOpen.current,
    leave: () => {
      onClose();
      setTimeout(() => {
        document.querySelector<HTMLElement>(`[data-site-id="${CSS.escape(siteId)}"]`)?.focus();
      }, DEPARTURE_MS);
    },
  };
}
