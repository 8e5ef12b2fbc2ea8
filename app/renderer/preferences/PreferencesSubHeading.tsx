import type { ReactNode } from "react";
import { Title } from "../_components/text/Title.tsx";
import styles from "./PreferencesSubHeading.module.css";

/** The heading of a group of rows in a pane. */
export function PreferencesSubHeading({ children }: { children: ReactNode }) {
  return (
    <div className={styles.heading}>
      <Title tag="h3" size="medium">
        {children}
      </Title>
    </div>
  );
}
