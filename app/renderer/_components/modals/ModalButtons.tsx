import type { ReactNode } from "react";
import styles from "./ModalButtons.module.css";

interface ModalButtonsProps {
  /** Use "row" only if both buttons are equally likely. */
  layout?: "column" | "row" | undefined;
  children: ReactNode;
}

/** The buttons at the end of a dialog: a full-width button, with text buttons for the alternatives below it. */
export function ModalButtons({ layout = "column", children }: ModalButtonsProps) {
  return (
    <div className={styles.buttons} data-layout={layout}>
      {children}
    </div>
  );
}
