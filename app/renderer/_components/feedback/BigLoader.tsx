import type { ReactNode } from "react";
import { SpinnerIcon } from "../icons/SpinnerIcon.tsx";
import styles from "./waiting.module.css";

/** For a whole page or table that waits. */
export function BigLoader({ message = "Loading..." }: { message?: ReactNode }) {
  return (
    <div className={styles.big} role="status">
      <SpinnerIcon size={32} />
      {message}
    </div>
  );
}
