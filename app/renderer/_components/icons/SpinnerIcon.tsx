import type { IconProps } from "../Icon.tsx";
import styles from "./SpinnerIcon.module.css";

/** Turns once a second. Has the colour of the text around it. */
export function SpinnerIcon({ size = 12 }: IconProps) {
  return <span className={styles.spinner} style={{ width: size, height: size }} aria-hidden />;
}
