import { Check } from "lucide-react";
import type { ReactNode } from "react";
import styles from "./Stepper.module.css";

/** Shows which of several steps the user is at. */
export function Stepper({ children }: { children: ReactNode }) {
  return (
    <ol className={styles.steps} aria-label="Steps">
      {children}
    </ol>
  );
}

interface StepProps {
  number: number;
  active?: boolean;
  done?: boolean;
  /** For a step that the user won't need. */
  disabled?: boolean;
  /** The step's name. */
  children: ReactNode;
}

export function Step({ number, active = false, done = false, disabled = false, children }: StepProps) {
  const state = disabled ? "disabled" : active ? "active" : done ? "done" : "coming";
  return (
    <li className={styles.step} data-state={state} aria-current={active ? "step" : undefined}>
      <span className={styles.number}>
        {state === "done" ? <Check size={12} strokeWidth={2} absoluteStrokeWidth aria-label="Done:" /> : number}
      </span>
      {children}
    </li>
  );
}
