import { Check } from "lucide-react";
import type { ReactNode } from "react";
import styles from "./inputs.module.css";

interface CheckboxProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  disabled?: boolean;
  id?: string;
  children: ReactNode;
}

/** The label is part of what can be clicked. */
export function Checkbox({ checked, onChange, disabled, id, children }: CheckboxProps) {
  return (
    <label className={styles.choice}>
      <span className={styles.box}>
        <input
          type="checkbox"
          id={id}
          checked={checked}
          disabled={disabled}
          onChange={(event) => onChange(event.target.checked)}
        />
        <Check size={12} strokeWidth={2} absoluteStrokeWidth aria-hidden />
      </span>
      {children}
    </label>
  );
}
