import { ChevronRight } from "lucide-react";
import type { ReactNode } from "react";
import { Icon } from "../Icon.tsx";
import styles from "./AdvancedToggle.module.css";

interface AdvancedToggleProps {
  id?: string;
  children: ReactNode;
}

/** Hides what most people leave as it is, until they ask for it. */
export function AdvancedToggle({ id, children }: AdvancedToggleProps) {
  return (
    <details className={styles.details}>
      <summary id={id} className={styles.summary}>
        Advanced options
        <Icon of={ChevronRight} />
      </summary>
      <div className={styles.fields}>{children}</div>
    </details>
  );
}
