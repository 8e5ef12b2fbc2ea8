/*
 * Shows a message with its buttons and an optional checkbox, and reports which button was chosen.
 * `arrangeButtons` first settles which button is the main one and which answer stands for
 * cancelling. The main button is drawn first and gets the focus, and the others follow in their
 * given order. Whatever ends the box goes through `answer`, so the state of the checkbox is always
 * part of the result.
 */
import { CircleAlert, CircleHelp, Info, TriangleAlert } from "lucide-react";
import { useId, useLayoutEffect, useRef, useState } from "react";
import { PrimaryButton } from "../../../renderer/_components/buttons/PrimaryButton.tsx";
import { TextButton } from "../../../renderer/_components/buttons/TextButton.tsx";
import { Checkbox } from "../../../renderer/_components/inputs/Checkbox.tsx";
import type { MessageBoxOptions } from "../../shell.ts";
import { DialogFrame } from "../../../renderer/_components/modals/DialogFrame.tsx";
import { ModalButtons } from "../../../renderer/_components/modals/ModalButtons.tsx";
import type { DialogProps } from "./LayerState.ts";
import styles from "./MessageBox.module.css";

/**
 * `response` is an index into the buttons, except after cancelling with a `cancelId`, which is
 * passed on as it was given.
 */
export interface MessageBoxAnswer {
  response: number;
  checkboxChecked: boolean;
}

interface MessageBoxProps extends DialogProps<MessageBoxAnswer> {
  options: MessageBoxOptions;
  /** The main button deletes something. */
  isDestructive?: boolean;
}

const icons = { info: Info, question: CircleHelp, warning: TriangleAlert, error: CircleAlert };

export function MessageBox({ options, isDestructive = false, isOpen, onAnswer, onGone }: MessageBoxProps) {
  const { type, title, message, detail, checkboxLabel } = options;
  const { buttons, main, cancel } = arrangeButtons(options);
  // The option gives only the initial state. Later changes of `options` don't reset what the user
  // has set.
  const [checkboxChecked, setCheckboxChecked] = useState(options.checkboxChecked === true);
  const mainButton = useRef<HTMLButtonElement>(null);
  const text = useRef<HTMLDivElement>(null);
  const textId = useId();

  // Runs before the browser paints, so the box doesn't first appear without its lines. A resize
  // can change whether the text fits, so it is measured again then.
  useLayoutEffect(() => {
    if (!isOpen) return;
    const measure = () => {
      const element = text.current;
      if (!element) return;
      // Measure without the lines, because they take up space themselves.
      delete element.dataset.long;
      const isLong = element.scrollHeight > element.clientHeight;
      element.toggleAttribute("data-long", isLong);
      // Users must be able to scroll with the keyboard.
      element.tabIndex = isLong ? 0 : -1;
    };
    measure();
    window.addEventListener("resize", measure);
    return () => window.removeEventListener("resize", measure);
  }, [isOpen]);

  const answer = (response: number) => onAnswer({ response, checkboxChecked });
  return (
    <DialogFrame
      isOpen={isOpen}
      role="alertdialog"
      title={title || message}
      icon={type && { of: icons[type], type }}
      describedBy={textId}
      firstFocus={mainButton}
      hasClose={buttons.length > 1}
      onCancel={() => answer(cancel)}
      onGone={onGone}
    >
      <div ref={text} id={textId} className={styles.text}>
        {title && message && <p>{message}</p>}
        {detail && <p className={styles.detail}>{detail}</p>}
      </div>
      {checkboxLabel && (
        <div className={styles.choice}>
          <Checkbox checked={checkboxChecked} onChange={setCheckboxChecked}>
            {checkboxLabel}
          </Checkbox>
        </div>
      )}
      <ModalButtons>
        <PrimaryButton
          ref={mainButton}
          size="large"
          intent={isDestructive ? "destructive" : "default"}
          onClick={() => answer(main)}
        >
          {buttons[main]}
        </PrimaryButton>
        {buttons.map(
          (label, index) =>
            index !== main && (
              <TextButton key={index} size="large" onClick={() => answer(index)}>
                {label}
              </TextButton>
            ),
        )}
      </ModalButtons>
    </DialogFrame>
  );
}

/**
 * With "Yes" and "No" and no ids, main is 0 and cancel is 1. With `defaultId` 1, main is 1 and
 * cancel becomes 0. A single button is both, as no other is left.
 */
function arrangeButtons(options: MessageBoxOptions): { buttons: string[]; main: number; cancel: number } {
  const buttons = options.buttons.length > 0 ? options.buttons : ["Close"];
  // An index outside the list, negative or too large, counts as not given, and the first button
  // becomes the main one.
  const exists = (index: number | undefined) => index !== undefined && buttons[index] !== undefined;
  const main = exists(options.defaultId) ? options.defaultId! : 0;
  // Closing a question must not count as its main answer.
  const others = buttons.map((_, index) => index).filter((index) => index !== main);
  // `cancelId` is not checked against the buttons, since callers may use a number of their own to
  // recognise a cancelled box.
  return { buttons, main, cancel: options.cancelId ?? others.at(-1) ?? main };
}
