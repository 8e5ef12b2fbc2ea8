import type { ReactNode } from "react";
import styles from "./areas.module.css";

/** The content of a tab on a site's page. Scrolls between the tabs and the bar at the bottom. */
export function SiteInfoInnerPane({ children }: { children: ReactNode }) {
  return <div className={styles.pane}>{children}</div>;
}
