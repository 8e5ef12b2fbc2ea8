/*
 * Hands the name of a group to `DragPreview` without a count, so the default of 1 applies and no
 * badge appears.
 */
import type { Ref } from "react";
import type { SiteGroup } from "../../_graphql/answers.ts";
import { DragPreview } from "./DragPreview.tsx";

interface SiteListGroupDragPreviewProps {
  ref: Ref<HTMLElement>;
  group: Pick<SiteGroup, "name">;
}

export function SiteListGroupDragPreview({ ref, group }: SiteListGroupDragPreviewProps) {
  return <DragPreview ref={ref} name={group.name} />;
}
