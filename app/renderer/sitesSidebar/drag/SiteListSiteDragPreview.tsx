import type { Ref } from "react";
import type { ListedSite } from "../../_graphql/answers.ts";
import { DragPreview } from "./DragPreview.tsx";

interface SiteListSiteDragPreviewProps {
  ref: Ref<HTMLElement>;
  site: Pick<ListedSite, "name">;
  sitesToDrag: readonly string[];
}

export function SiteListSiteDragPreview({ ref, site, sitesToDrag }: SiteListSiteDragPreviewProps) {
  // Each drag begins with a press, which sets the sites. Until then, long lists go without the picture of every row.
  return sitesToDrag.length > 0 && <DragPreview ref={ref} name={site.name} count={sitesToDrag.length} />;
}
