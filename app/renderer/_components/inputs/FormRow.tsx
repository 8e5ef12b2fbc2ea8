import { useId, type ReactNode } from "react";
import styles from "./inputs.module.css";

export interface FormRowProps {
  id?: string | undefined;
  /** Shown above the control. A control without a label needs an `aria-label`. */
  label?: ReactNode;
  /** Shows the label to screen readers only, for screens where a title says the same. */
  hideLabel?: boolean;
  /** Says what to enter. Shown below the control, unless an error is shown there. */
  helpText?: ReactNode;
  /** Marks the control as invalid. If not set, an `invalidText` does so. */
  invalid?: boolean | undefined;
  /** What is wrong with the value, and what to do about it. */
  invalidText?: ReactNode;
  /** Ids of elements that describe the control, instead of the texts above. */
  "aria-describedby"?: string | undefined;
}

interface ControlProps {
  id: string;
  "aria-invalid": boolean | undefined;
  "aria-describedby": string | undefined;
}

/** A control with its label and help text. `children` has to pass the given props on to the control. */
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
