import type { ReactNode } from "react";
import { Switch } from "../_components/inputs/Switch.tsx";
import { TableListRow } from "../_components/lists/TableListRow.tsx";
import { TextBase } from "../_components/text/TextBase.tsx";
import styles from "./SwitchRow.module.css";

interface SwitchRowProps {
  id?: string;
  label: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
  disabled?: boolean;
  /** Why the last change could not be applied. */
  problem?: string | undefined;
  /** Explains the setting. */
  children: ReactNode;
}

export function SwitchRow({ label, problem, children, ...control }: SwitchRowProps) {
  return (
    <TableListRow label={label}>
      <Switch {...control} aria-label={label} />
      <div className={styles.text}>
        <TextBase tag="p" size="small" dimmed>
          {children}
        </TextBase>
        {problem && (
          <p role="alert" className={styles.problem}>
            {problem}
          </p>
        )}
      </div>
    </TableListRow>
  );
}
