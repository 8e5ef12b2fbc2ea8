import type { ReactNode } from "react";
import styles from "./inputs.module.css";

interface RadioButtonProps {
  /** The name of the group. The arrow keys move the selection within it. */
  name: string;
  value: string;
  checked: boolean;
  onChange: (value: string) => void;
  disabled?: boolean;
  id?: string;
  /** For a button without a label beside it. */
  "aria-label"?: string;
  children?: ReactNode;
}

export function RadioButton({ onChange, children, ...input }: RadioButtonProps) {
  return (
    <label className={styles.choice}>
      <span className={styles.mark}>
        <input {...input} type="radio" onChange={() => onChange(input.value)} />
      </span>
      {children}
    </label>
  );
}
