import type { ReactNode } from "react";
import styles from "./ModalButtons.module.css";

interface ModalButtonsProps {
  /** Side by side only where the second is as likely as the first. */
  layout?: "column" | "row" | undefined;
  children: ReactNode;
}

/** At the end of a dialog: one button across its width, and below it text buttons for what else can be done. */
export function ModalButtons({ layout = "column", children }: ModalButtonsProps) {
  return (
    <div className={styles.buttons} data-layout={layout}>
      {children}
    </div>
  );
}
