import { LoadingDots } from "../_components/feedback/LoadingDots.tsx";
import { EmptyArea } from "../_components/text/EmptyArea.tsx";

/** Shown until the catalogue answers. */
export function MarketplaceQueryLoader() {
  return (
    <EmptyArea border={false}>
      <LoadingDots />
    </EmptyArea>
  );
}
