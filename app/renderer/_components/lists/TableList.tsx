import type { ReactNode } from "react";
import styles from "./TableList.module.css";

interface TableListProps {
  /** "settings" makes the labels more prominent, because the values contain explanations too. */
  kind?: "values" | "settings";
  children: ReactNode;
}

/** A list of labels and their values. */
export function TableList({ kind = "values", children }: TableListProps) {
  return (
    <dl className={styles.list} data-kind={kind}>
      {children}
    </dl>
  );
}
