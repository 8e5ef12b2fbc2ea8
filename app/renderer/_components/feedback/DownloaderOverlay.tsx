import type { ReactNode } from "react";
import styles from "./Downloader.module.css";

/** Lies over the page of a site that is busy; the sidebar stays free. */
export function DownloaderOverlay({ children }: { children: ReactNode }) {
  return (
    <div className={styles.overlay}>
      <div className={styles.items}>{children}</div>
    </div>
  );
}
