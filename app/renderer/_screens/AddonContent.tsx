import { Children, type ReactNode } from "react";
import { HooksRenderer } from "../../shared/hooks/HooksRenderer.ts";

interface AddonContentProps {
  /** The name of the hook for this place. */
  hook: string;
  /** Passed on to the add-ons. */
  args?: readonly unknown[];
  /** Shown if no add-on has content for this place. */
  children?: ReactNode;
}

/** Renders the content that add-ons add to a place. Use it inside an error boundary, because add-ons may fail. */
export function AddonContent({ hook, args = [], children }: AddonContentProps): ReactNode {
  const content = Children.toArray(HooksRenderer.doContent(hook, ...args));
  return content.length > 0 ? content : children;
}
