import type { ReactNode } from "react";
import { Text } from "../text/Text.tsx";
import styles from "./TableList.module.css";

interface TableListRowProps {
  label: ReactNode;
  /** Lets the user select the value, for example to copy it. */
  selectable?: boolean;
  /** Centres the label beside a tall value, instead of lining it up with the first line. */
  alignMiddle?: boolean;
  /** Small print below the value. */
  note?: ReactNode;
  children?: ReactNode;
}

export function TableListRow({ label, selectable, alignMiddle, note, children }: TableListRowProps) {
  return (
    <div data-align-middle={alignMiddle}>
      <dt>{label}</dt>
      <dd data-selectable={selectable}>
        {children}
        {note && (
          <div className={styles.note}>
            <Text size="small" dimmed>
              {note}
            </Text>
          </div>
        )}
      </dd>
    </div>
  );
}
