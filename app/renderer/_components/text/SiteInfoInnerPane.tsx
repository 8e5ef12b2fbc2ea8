import type { ReactNode } from "react";
import styles from "./areas.module.css";

/** The content of a tab. Scrolls between the tabs and what stands at the bottom of the page. */
export function SiteInfoInnerPane({ children }: { children: ReactNode }) {
  return <div className={styles.pane}>{children}</div>;
}
