import type { ReactNode } from "react";
import { Tooltip } from "../../_components/feedback/Tooltip.tsx";
import { CircleInfoIcon } from "../../_components/icons/icons.tsx";

/** An icon that explains what stands before it. */
export function InfoTooltip({ children }: { children: ReactNode }) {
  return (
    <Tooltip content={children} showDelay={300}>
      <CircleInfoIcon />
    </Tooltip>
  );
}
