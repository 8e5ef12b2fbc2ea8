import type { LucideIcon } from "lucide-react";

/** An icon of the set at the size and stroke that all icons share; hidden from screen readers, since a label names it. */
export function Icon({ of: Drawing, size = 16 }: { of: LucideIcon; size?: number }) {
  return <Drawing size={size} strokeWidth={1.5} absoluteStrokeWidth aria-hidden />;
}
