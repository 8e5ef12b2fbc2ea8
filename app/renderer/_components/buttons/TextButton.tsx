import type { ButtonProps } from "./Button.tsx";
import styles from "./buttons.module.css";

/** For what is less important than the buttons beside it. */
export function TextButton({ size, children, ...button }: ButtonProps) {
  return (
    <button type="button" {...button} className={styles.text} data-size={size}>
      <span className={styles.label}>{children}</span>
    </button>
  );
}
