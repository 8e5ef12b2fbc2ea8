import type { ReactNode } from "react";
import styles from "./Downloader.module.css";

/** Covers the page of a busy site, but not the sidebar. */
export function DownloaderOverlay({ children }: { children: ReactNode }) {
  return (
    <div className={styles.overlay}>
      <div className={styles.items}>{children}</div>
    </div>
  );
}
