import { ChevronRight } from "lucide-react";
import type { ReactNode } from "react";
import { Icon } from "../Icon.tsx";
import styles from "./AdvancedToggle.module.css";

interface AdvancedToggleProps {
  id?: string;
  children: ReactNode;
}

/** Hides options that most people never change, until they ask for them. */
export function AdvancedToggle({ id, children }: AdvancedToggleProps) {
  return (
    <details className={styles.details}>
      <summary id={id} className={styles.summary}>
        <Icon of={ChevronRight} />
        Advanced options
      </summary>
      <div className={styles.fields}>{children}</div>
    </details>
  );
}
