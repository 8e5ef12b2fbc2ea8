/*
 * Renders a multi-line text field inside a `FormRow`, which adds the label and texts.
 */
import type { ComponentProps } from "react";
import { FormRow, type FormRowProps } from "./FormRow.tsx";
import styles from "./inputs.module.css";

type NativeProps = Omit<ComponentProps<"textarea">, "className" | "style" | "autoFocus" | "maxLength">;

interface TextAreaProps extends Omit<NativeProps, keyof FormRowProps>, FormRowProps {
  autofocus?: boolean;
  /** Longer text is cut off, even when it is pasted. */
  maxlength?: number;
}

export function TextArea({ autofocus, maxlength, ...props }: TextAreaProps) {
  // The row's props are taken out so that they don't land on the textarea. `control` brings back
  // the id and aria attributes, and is spread after `area` to win over it.
  const { id, label, hideLabel, helpText, invalid, invalidText, "aria-describedby": describedBy, ...area } = props;
  return (
    <FormRow {...{ id, label, hideLabel, helpText, invalid, invalidText, "aria-describedby": describedBy }}>
      {(control) => (
        <textarea {...area} {...control} autoFocus={autofocus} maxLength={maxlength} className={styles.area} />
      )}
    </FormRow>
  );
}
