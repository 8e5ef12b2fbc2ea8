import { Children, type ReactNode } from "react";
import { HooksRenderer } from "../../shared/hooks/HooksRenderer.ts";

interface AddonContentProps {
  /** The name of the place. */
  hook: string;
  /** What the add-ons get to know for it. */
  argument?: unknown;
  /** Stands there when no add-on has something for it. */
  children?: ReactNode;
}

/** What add-ons put into a place of the screens. Within an error boundary, since they may fail. */
export function AddonContent({ hook, argument, children }: AddonContentProps): ReactNode {
  const content = Children.toArray(HooksRenderer.doContent(hook, argument));
  return content.length > 0 ? content : children;
}
