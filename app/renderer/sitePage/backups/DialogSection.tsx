import type { ReactNode } from "react";
import styles from "./DialogSection.module.css";

/** A part of a dialog, with a small heading. */
export function DialogSection({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className={styles.section}>
      <h3>{title}</h3>
      {children}
    </section>
  );
}
