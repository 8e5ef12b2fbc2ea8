import styles from "./App.module.css";

/** The product's mark, large and quiet. */
export function Orbit() {
  return (
    <svg className={styles.orbit} viewBox="0 0 20 20" fill="none" aria-hidden>
      <path d="M10.6 3.9A7 7 0 1 0 16.1 9.4" stroke="currentColor" strokeWidth="2.5" strokeLinecap="round" />
      <circle cx="15.9" cy="4.1" r="2.9" fill="var(--color-running-mark)" />
    </svg>
  );
}
