import type { ReactNode } from "react";
import { WarningIcon } from "../icons/icons.tsx";
import styles from "./Caution.module.css";

/** Something to know before going on, beside the control that it is about. */
export function Caution({ children }: { children: ReactNode }) {
  return (
    <span className={styles.caution}>
      <WarningIcon />
      <span>{children}</span>
    </span>
  );
}
