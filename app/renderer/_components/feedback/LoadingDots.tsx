import styles from "./waiting.module.css";

/** Shown while a list is loading. */
export function LoadingDots() {
  return (
    <span className={styles.dots} role="status" aria-label="Loading">
      <i />
      <i />
      <i />
    </span>
  );
}
