import { SpinnerIcon } from "../icons/SpinnerIcon.tsx";
import styles from "./waiting.module.css";

/** Stands where the value will be. */
export function LoadingIndicator() {
  return (
    <span className={styles.indicator} role="status" aria-label="Loading">
      <SpinnerIcon />
    </span>
  );
}
