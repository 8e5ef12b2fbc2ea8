import { useImperativeHandle, useLayoutEffect, useRef, type ComponentProps, type ReactNode } from "react";
import { FormRow, type FormRowProps } from "./FormRow.tsx";
import styles from "./inputs.module.css";

type NativeProps = Omit<ComponentProps<"input">, "size" | "className" | "style" | "autoFocus">;

export interface BasicInputProps extends Omit<NativeProps, keyof FormRowProps>, FormRowProps {
  /** Large in modals and in the steps that create a site. Big for the only field on a screen. */
  size?: "default" | "large" | "big" | undefined;
  /** Takes the focus when it appears. */
  autofocus?: boolean;
  /** Starts with all its text selected, so that typing replaces it. */
  highlightText?: boolean;
  /** Icons and buttons inside the field, at its right end. */
  end?: ReactNode;
}

export function BasicInput({ ref, size, autofocus, highlightText, end, ...props }: BasicInputProps) {
  const { id, label, hideLabel, helpText, invalid, invalidText, "aria-describedby": describedBy, ...input } = props;
  const field = useRef<HTMLInputElement>(null);
  useImperativeHandle(ref, () => field.current!, []);

  useLayoutEffect(() => {
    if (highlightText) field.current?.select();
  }, [highlightText]);

  return (
    <FormRow {...{ id, label, hideLabel, helpText, invalid, invalidText, "aria-describedby": describedBy }}>
      {(control) => (
        <div className={styles.box} data-size={size}>
          <input
            type="text"
            autoComplete="off"
            spellCheck={false}
            autoFocus={autofocus}
            {...input}
            {...control}
            ref={field}
            className={styles.input}
          />
          {end && <div className={styles.end}>{end}</div>}
        </div>
      )}
    </FormRow>
  );
}
