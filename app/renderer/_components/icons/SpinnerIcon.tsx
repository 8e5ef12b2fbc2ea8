import type { IconProps } from "../Icon.tsx";
import styles from "./SpinnerIcon.module.css";

/** Turns once a second, in the colour of its text. */
export function SpinnerIcon({ size = 12 }: IconProps) {
  return <span className={styles.spinner} style={{ width: size, height: size }} aria-hidden />;
}
