import type { LucideIcon } from "lucide-react";

export interface IconProps {
  size?: number;
}

/** An icon of the set at the size and stroke that all icons share; hidden from screen readers, since a label names it. */
export function Icon({ of: Drawing, size = 16, filled }: IconProps & { of: LucideIcon; filled?: boolean }) {
  return (
    <Drawing size={size} strokeWidth={1.5} absoluteStrokeWidth fill={filled ? "currentColor" : "none"} aria-hidden />
  );
}
