import { useState } from "react";
import type { ListedSite } from "../../_graphql/answers.ts";
import { DndTypes, useDragState } from "./dragState.ts";
import { useDragSource } from "./useDragSource.ts";

interface SiteDragOptions {
  site: Pick<ListedSite, "id">;
  selectedSites: readonly string[];
  canDrag: boolean;
}

/**
 * Lets the user drag a site's row, together with all selected sites if it is one of them. Links in the row must have
 * `draggable={false}`, because the browser would otherwise drag the link.
 */
export function useSiteListSiteDrag({ site, selectedSites, canDrag }: SiteDragOptions) {
  const [sitesToDrag, setSitesToDrag] = useState<readonly string[]>([]);
  const findSitesToDrag = () => (selectedSites.includes(site.id) ? selectedSites : [site.id]);

  const { dragRef, previewRef } = useDragSource({
    canDrag,
    getItem: () => ({ type: DndTypes.SITE, ids: findSitesToDrag() }),
  });
  return {
    isDropping: useDragState(({ droppedSites }) => droppedSites.includes(site.id)),
    isDragging: useDragState(({ item }) => item?.type === DndTypes.SITE && item.ids.includes(site.id)),
    dragRef,
    dragPreviewRef: previewRef,
    /** Empty until the user presses the row. */
    sitesToDrag,
    /** Takes the sites that the current press is about to select, if there are any. */
    dragOnMouseDown: (siteIds: readonly string[]) => setSitesToDrag(siteIds.length > 0 ? siteIds : findSitesToDrag()),
  };
}
