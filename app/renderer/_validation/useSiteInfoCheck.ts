import { useEffect, useRef } from "react";
import { type SiteInfo, validateSiteInfo } from "./validateSiteInfo.ts";

/**
 * Returns a function that checks where a new site will be, and then goes on. The check may ask the user something. An
 * answer that comes after the screen has closed, or after a newer check, is ignored.
 */
export function useSiteInfoCheck(): (info: SiteInfo, onValid: () => void) => void {
  const latest = useRef({ check: 0 });
  useEffect(() => {
    const { current } = latest;
    return () => {
      current.check++;
    };
  }, []);

  return (info, onValid) => {
    const { current } = latest;
    const check = ++current.check;
    validateSiteInfo(info)
      .then(() => check === current.check && onValid())
      .catch(reportError);
  };
}
