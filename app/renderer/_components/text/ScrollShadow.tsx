import type { ReactNode } from "react";
import styles from "./areas.module.css";

/** Scrolls what does not fit into its place, and draws a line at each edge beyond which there is more. */
export function ScrollShadow({ children }: { children: ReactNode }) {
  return <div className={styles.scroll}>{children}</div>;
}
