import type { ReactNode } from "react";
import styles from "./Drawer.module.css";

interface DrawerProps {
  isOpen: boolean;
  "aria-label": string;
  children: ReactNode;
}

/** A bar that slides up over the bottom of the page while there are unsaved changes. */
export function Drawer({ isOpen, "aria-label": label, children }: DrawerProps) {
  return (
    <div role="region" aria-label={label} className={styles.drawer} inert={!isOpen}>
      {children}
    </div>
  );
}
