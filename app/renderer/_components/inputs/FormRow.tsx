import { useId, type ReactNode } from "react";
import styles from "./inputs.module.css";

export interface FormRowProps {
  id?: string | undefined;
  /** Stands above the control; a control without one needs `aria-label`. */
  label?: ReactNode;
  /** For screen readers only, where a title says the same. */
  hideLabel?: boolean;
  /** Explains below the control what belongs into it, until something is wrong. */
  helpText?: ReactNode;
  /** Marks the control. An `invalidText` does so too. */
  invalid?: boolean | undefined;
  /** What is wrong with the value, and what to do about it. */
  invalidText?: ReactNode;
  /** Elements that describe the control in place of the texts above. */
  "aria-describedby"?: string | undefined;
}

interface ControlProps {
  id: string;
  "aria-invalid": boolean | undefined;
  "aria-describedby": string | undefined;
}

/** A control with its label and explanation, which it is tied to by the properties that it gets. */
export function FormRow(props: FormRowProps & { children: (control: ControlProps) => ReactNode }) {
  const { label, hideLabel, helpText, invalidText, invalid = Boolean(invalidText), children } = props;
  const ownId = useId();
  const id = props.id ?? ownId;
  const problem = invalid && invalidText;
  const textId = `${id}-text`;

  return (
    <div className={styles.row}>
      {label && (
        <label className={hideLabel ? styles.unseen : styles.label} htmlFor={id}>
          {label}
        </label>
      )}
      {children({
        id,
        "aria-invalid": invalid || undefined,
        "aria-describedby": props["aria-describedby"] ?? (problem || helpText ? textId : undefined),
      })}
      {problem ? (
        <div key="problem" className={styles.problem} id={textId} role="alert">
          {problem}
        </div>
      ) : (
        helpText && (
          <div key="help" className={styles.help} id={textId}>
            {helpText}
          </div>
        )
      )}
    </div>
  );
}
