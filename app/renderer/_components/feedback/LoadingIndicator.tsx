import { SpinnerIcon } from "../icons/SpinnerIcon.tsx";
import styles from "./waiting.module.css";

/** Shown in place of a value that is still loading. */
export function LoadingIndicator() {
  return (
    <span className={styles.indicator} role="status" aria-label="Loading">
      <SpinnerIcon />
    </span>
  );
}
