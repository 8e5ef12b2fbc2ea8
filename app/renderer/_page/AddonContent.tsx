import { Children, type ReactNode } from "react";
import { HooksRenderer } from "../../shared/hooks/HooksRenderer.ts";
import { AddonBoundary } from "../_addons/AddonBoundary.tsx";

interface AddonContentProps {
  /** The name of the hook for this place. */
  hook: string;
  /** Passed on to the add-ons. */
  args?: readonly unknown[];
  /** Shown if no add-on has content for this place. */
  children?: ReactNode;
}

/** Renders the content that add-ons add to a place. Content that fails is left out, and the rest stays. */
export function AddonContent({ hook, args = [], children }: AddonContentProps): ReactNode {
  const found = HooksRenderer.findContent(hook, ...args).filter(({ content }) => Children.count(content) > 0);
  if (found.length === 0) return children;
  // A whole page must not just stay empty.
  const fallback = hook.startsWith("routes") ? undefined : null;
  return found.map(({ addon, content }, index) => (
    // oxlint-disable-next-line react/no-array-index-key -- hooks are permanent, so the order doesn't change
    <AddonBoundary key={`${addon} ${index}`} addon={addon} place={hook} fallback={fallback}>
      {Children.toArray(content)}
    </AddonBoundary>
  ));
}
