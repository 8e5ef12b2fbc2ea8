import type { ReactNode } from "react";
import styles from "./areas.module.css";

/** Scrolls its children if they don't fit, and shows a line at each edge that has more content beyond it. */
export function ScrollShadow({ children }: { children: ReactNode }) {
  return <div className={styles.scroll}>{children}</div>;
}
