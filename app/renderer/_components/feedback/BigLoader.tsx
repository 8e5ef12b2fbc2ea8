import type { ReactNode } from "react";
import { SpinnerIcon } from "../icons/SpinnerIcon.tsx";
import styles from "./waiting.module.css";

/** A spinner for a whole page or table that is loading. */
export function BigLoader({ message = "Loading..." }: { message?: ReactNode }) {
  return (
    <div className={styles.big} role="status">
      <SpinnerIcon size={32} />
      {message}
    </div>
  );
}
