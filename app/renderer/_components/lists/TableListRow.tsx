import type { ReactNode } from "react";
import styles from "./TableList.module.css";

interface TableListRowProps {
  label: ReactNode;
  /** Lets the user select the value, for example to copy it. */
  selectable?: boolean;
  /** Centres the label beside a tall value, instead of lining it up with the first line. */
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
