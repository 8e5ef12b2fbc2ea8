import type { ReactNode } from "react";
import { TextButton } from "../buttons/TextButton.tsx";
import styles from "./DialogEnd.module.css";

interface DialogEndProps {
  onCancel: (() => void) | undefined;
  /** The main button. */
  children: ReactNode;
}

/** The last row of a dialog with a form or a longer text: the way out at the left, and the main button at the right. */
export function DialogEnd({ onCancel, children }: DialogEndProps) {
  return (
    <div className={styles.row}>
      <TextButton size="large" onClick={onCancel}>
        Cancel
      </TextButton>
      {children}
    </div>
  );
}
