import type { ReactNode } from "react";
import styles from "./areas.module.css";

interface EmptyAreaProps {
  border?: boolean;
  fadeIn?: boolean;
  children: ReactNode;
}

/** Fills a place that has no content yet, and says what to do about it. */
export function EmptyArea({ border = true, fadeIn = false, children }: EmptyAreaProps) {
  return (
    <div className={styles.empty} data-border={border} data-fade-in={fadeIn}>
      {children}
    </div>
  );
}
