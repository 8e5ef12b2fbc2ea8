import type { ReactNode } from "react";
import styles from "./TableList.module.css";

interface TableListProps {
  /** Settings explain themselves beside their control, so their labels count for more. */
  kind?: "values" | "settings";
  children: ReactNode;
}

/** Rows of a label and what belongs to it. */
export function TableList({ kind = "values", children }: TableListProps) {
  return (
    <dl className={styles.list} data-kind={kind}>
      {children}
    </dl>
  );
}
