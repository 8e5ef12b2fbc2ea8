/*
 * Draws a bar that is either filled to a percentage or striped, from its props alone.
 */
import styles from "./ProgressBar.module.css";

interface ProgressBarProps {
  /** Percent. */
  progress?: number | undefined;
  /** Shows moving stripes instead, for work of unknown length. */
  stripes?: boolean | undefined;
  "aria-label"?: string;
}

export function ProgressBar({ progress = 0, stripes = false, "aria-label": label = "Progress" }: ProgressBarProps) {
  // Stripes leave out `aria-valuenow`, which marks the progress as indeterminate. Otherwise 42.4
  // is announced as 42 but drawn 42.4% wide.
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuenow={stripes ? undefined : Math.round(progress)}
      className={styles.bar}
    >
      <div className={stripes ? styles.stripes : styles.done} style={stripes ? undefined : { width: `${progress}%` }} />
    </div>
  );
}
