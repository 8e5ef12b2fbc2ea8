import type { ReactNode } from "react";
import styles from "./ModalButtons.module.css";

/** At the end of a dialog: one button across its width, and below it text buttons for what else can be done. */
export function ModalButtons({ children }: { children: ReactNode }) {
  return <div className={styles.buttons}>{children}</div>;
}
