import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import { Link } from "react-router-dom";
import { Tooltip } from "../_components/feedback/Tooltip.tsx";
import { Icon } from "../_components/Icon.tsx";
import styles from "./MainVerticalNav.module.css";

interface NavItemProps {
  icon: LucideIcon;
  /** The item's name, shown in the tooltip. */
  tooltip: string;
  to: string;
  isCurrent?: boolean;
  /** Highlights the one item that creates something new. */
  isMain?: boolean;
  children?: ReactNode;
}

export function NavItem({ icon, tooltip, to, isCurrent = false, isMain, children }: NavItemProps) {
  return (
    <Tooltip content={tooltip} position="right">
      <Link
        to={to}
        className={styles.item}
        aria-label={tooltip}
        aria-current={isCurrent ? "page" : undefined}
        data-main={isMain}
      >
        <Icon of={icon} size={20} />
        {children}
      </Link>
    </Tooltip>
  );
}
