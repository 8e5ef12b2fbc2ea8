import styles from "./waiting.module.css";

/** For a place that will hold a list. */
export function LoadingDots() {
  return (
    <span className={styles.dots} role="status" aria-label="Loading">
      <i />
      <i />
      <i />
    </span>
  );
}
