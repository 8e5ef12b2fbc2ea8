import { Check, Minus } from "lucide-react";
import type { ReactNode } from "react";
import styles from "./inputs.module.css";

interface CheckboxProps {
  /** "mixed" means that only some of the items it stands for are ticked. A click then ticks all. */
  checked: boolean | "mixed";
  onChange: (checked: boolean) => void;
  disabled?: boolean;
  id?: string;
  /** For a box without a label beside it. */
  "aria-label"?: string;
  /** For a folder in a tree. */
  "aria-expanded"?: boolean | undefined;
  tabIndex?: number;
  children?: ReactNode;
}

/** Clicking the label ticks the box too. */
export function Checkbox({ checked, onChange, children, ...input }: CheckboxProps) {
  const isMixed = checked === "mixed";
  const Mark = isMixed ? Minus : Check;
  return (
    <label className={styles.choice}>
      <span className={styles.mark}>
        <input
          {...input}
          ref={(box) => {
            if (box) box.indeterminate = isMixed;
          }}
          type="checkbox"
          checked={checked === true}
          onChange={(event) => onChange(event.target.checked)}
        />
        {checked && <Mark size={12} strokeWidth={2} absoluteStrokeWidth aria-hidden />}
      </span>
      {children}
    </label>
  );
}
