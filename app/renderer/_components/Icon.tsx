import type { LucideIcon } from "lucide-react";

export interface IconProps {
  size?: number;
}

/** An icon in our common size and stroke. Hidden from screen readers, because a label says what it means. */
export function Icon({ of: Drawing, size = 16, filled }: IconProps & { of: LucideIcon; filled?: boolean }) {
  return (
    <Drawing size={size} strokeWidth={1.5} absoluteStrokeWidth fill={filled ? "currentColor" : "none"} aria-hidden />
  );
}
