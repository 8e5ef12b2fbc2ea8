import styles from "./LoadingIndicator.module.css";

export function LoadingIndicator() {
  return <span className={styles.spinner} role="status" aria-label="Loading" />;
}
