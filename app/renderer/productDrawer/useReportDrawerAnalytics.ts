import { useEffect, useRef } from "react";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";

/** Records each opening and closing, but not how the drawer was at first. */
export function useReportDrawerAnalytics(isOpen: boolean): void {
  const wasOpen = useRef(isOpen);
  useEffect(() => {
    if (isOpen === wasOpen.current) return;
    wasOpen.current = isOpen;
    analyticsV2.trackEvent(isOpen ? "v2_waffle_menu_open" : "v2_waffle_menu_close");
  }, [isOpen]);
}
