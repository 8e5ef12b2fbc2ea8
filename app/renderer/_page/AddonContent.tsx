import { Children, type ReactNode } from "react";
import { type ContentHooks, HooksRenderer } from "../../shared/hooks/HooksRenderer.ts";
import { AddonBoundary } from "../_addons/AddonBoundary.tsx";

type AddonContentProps<Name extends keyof ContentHooks> = {
  /** The name of the hook for this place. */
  hook: Name;
  /** Passed on to the add-ons. */
  args?: ContentHooks[Name];
} & (ContentHooks[Name] extends [] ? unknown : { args: ContentHooks[Name] });

/** Renders the content that add-ons add to a place. Content that fails is left out, and the rest stays. */
export function AddonContent<Name extends keyof ContentHooks>({ hook, args }: AddonContentProps<Name>): ReactNode {
  return HooksRenderer.findContent(hook, ...(args ?? ([] as unknown as ContentHooks[Name]))).map(
    ({ addon, content }, index) => (
      // oxlint-disable-next-line react/no-array-index-key -- hooks are permanent, so the order doesn't change
      <AddonBoundary key={`${addon} ${index}`} addon={addon} place={hook} fallback={null}>
        {Children.toArray(content)}
      </AddonBoundary>
    ),
  );
}
