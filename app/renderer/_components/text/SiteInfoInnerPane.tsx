import type { ReactNode } from "react";
import styles from "./areas.module.css";

/** What a tab of the site's page shows; scrolls between the tabs and the bar below. */
export function SiteInfoInnerPane({ children }: { children: ReactNode }) {
  return <div className={styles.pane}>{children}</div>;
}
