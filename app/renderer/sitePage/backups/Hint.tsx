import type { ReactNode } from "react";
import { CircleInfoIcon } from "../../_components/icons/icons.tsx";
import styles from "./backups.module.css";

/** Something to know before going on, or the reason why there is nothing to do. */
export function Hint({ isImportant = false, children }: { isImportant?: boolean; children: ReactNode }) {
  return (
    <p className={styles.hint} data-important={isImportant}>
      <CircleInfoIcon />
      <span>{children}</span>
    </p>
  );
}
