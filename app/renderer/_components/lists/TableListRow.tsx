import type { ReactNode } from "react";
import styles from "./TableList.module.css";

interface TableListRowProps {
  label: ReactNode;
  /** The user may want to copy the value. */
  selectable?: boolean;
  /** The label stands at the middle of a high value, not beside its first line. */
  alignMiddle?: boolean;
  children?: ReactNode;
}

export function TableListRow({ label, selectable, alignMiddle, children }: TableListRowProps) {
  return (
    <div className={styles.row} data-align-middle={alignMiddle}>
      <dt>{label}</dt>
      <dd data-selectable={selectable}>{children}</dd>
    </div>
  );
}
