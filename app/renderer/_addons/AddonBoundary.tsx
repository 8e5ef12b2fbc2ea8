import { type ReactNode, Suspense, useLayoutEffect } from "react";
import { useLocation } from "react-router-dom";
import { reportAddonCode } from "../../shared/hooks/addonCode.ts";
import { ErrorBoundaryDialog } from "../_page/ErrorBoundaryDialog.tsx";

interface AddonBoundaryProps {
  addon: string | null;
  /** Where the add-on draws, for example the name of its hook. */
  place: string;
  /** Shown after a failure, instead of a message with a button to try again. */
  fallback?: ReactNode;
  children: ReactNode;
}

/** What add-ons have drawn at least once. Only the first time is watched, because most faults show at once. */
const drawn = new Set<string>();

/** Keeps an add-on's components from harming the rest of the window if they fail, or wait for something forever. */
export function AddonBoundary({ addon, place, fallback, children }: AddonBoundaryProps) {
  const { pathname } = useLocation();
  const key = `${addon} ${place}`;
  const isWatched = addon !== null && !drawn.has(key);
  // React draws the children right after this. If one never returns, this report is the last one.
  if (isWatched) reportAddonCode(addon);
  useLayoutEffect(() => {
    if (!isWatched) return;
    drawn.add(key);
    reportAddonCode(null);
  }, [isWatched, key]);
  return (
    <ErrorBoundaryDialog place={pathname} fallback={fallback} addon={addon}>
      <Suspense fallback={null}>{children}</Suspense>
    </ErrorBoundaryDialog>
  );
}
