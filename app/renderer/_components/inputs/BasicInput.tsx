import { useId, type ComponentProps } from "react";
import styles from "./inputs.module.css";

interface BasicInputProps extends Omit<ComponentProps<"input">, "size" | "className" | "style"> {
  /** Stands above the field; a field without one needs `aria-label`. */
  label?: string;
  size?: "default" | "large";
  /** What is wrong with the value; marks the field. */
  invalidText?: string;
}

export function BasicInput({ label, size, invalidText = "", ...input }: BasicInputProps) {
  const ownId = useId();
  const id = input.id ?? ownId;

  return (
    <div className={styles.field}>
      {label !== undefined && (
        <label className={styles.label} htmlFor={id}>
          {label}
        </label>
      )}
      <input
        type="text"
        autoComplete="off"
        spellCheck={false}
        {...input}
        id={id}
        className={styles.input}
        data-size={size}
        aria-invalid={invalidText !== ""}
        aria-describedby={invalidText ? `${id}-problem` : undefined}
      />
      {invalidText && (
        <p className={styles.problem} id={`${id}-problem`} role="alert">
          {invalidText}
        </p>
      )}
    </div>
  );
}
