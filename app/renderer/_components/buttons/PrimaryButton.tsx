import type { ButtonProps } from "./Button.tsx";
import styles from "./buttons.module.css";

interface PrimaryButtonProps extends ButtonProps {
  /** Destructive only where the user confirms a deletion. */
  intent?: "default" | "destructive";
}

/** What most people came for; at most one on a screen. */
export function PrimaryButton({ size, intent, children, ...button }: PrimaryButtonProps) {
  return (
    <button type="button" {...button} className={styles.main} data-size={size} data-intent={intent}>
      <span className={styles.label}>{children}</span>
    </button>
  );
}
