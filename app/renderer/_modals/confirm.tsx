import { createRef, useEffect, useEffectEvent, useState, type ReactNode, type RefObject } from "react";
import { getElTrackAttrs, type TrackedElement } from "../../shared/analytics/trackElements.ts";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { Checkbox } from "../_components/inputs/Checkbox.tsx";
import { ModalButtons } from "../_components/modals/ModalButtons.tsx";
import { Divider } from "../_components/text/Divider.tsx";
import { invokeModal, type ModalContentProps, type ModalOptions } from "./invokeModal.tsx";
import { noAnswer } from "./noAnswer.ts";

type ButtonIntent = "default" | "destructive";

export interface ConfirmOptions extends Pick<ModalOptions, "title" | "topIcon" | "topIconColor"> {
  message?: ReactNode;
  /** Adds a check box. Its state is the answer. */
  checkboxLabel?: string;
  checkboxChecked?: boolean;
  /** Shown just above the check box. */
  messageCheckbox?: ReactNode;
  /** Shown just above the buttons. */
  messageBottom?: ReactNode;
  showBottomHr?: boolean;
  buttonText?: string;
  /** Add-ons also use `__Red` to get a red button. */
  buttonClass?: "__Green" | "__Red";
  buttonIntent?: ButtonIntent;
  buttonTextTrackKey?: TrackedElement;
  /** Adds a cancel button, which replaces the close button. */
  cancelButtonText?: string;
  cancelButtonIntent?: ButtonIntent;
  cancelButtonCallback?: () => void;
  buttonLayout?: "column" | "row";
}

/**
 * Asks the user to confirm something. The promise only resolves if they do, so the caller needs no further check. It
 * returns the state of the check box, if there is one.
 */
export async function confirm(options: ConfirmOptions): Promise<boolean | undefined> {
  const { title, topIcon, topIconColor, cancelButtonText } = options;
  const primaryButton = createRef<HTMLButtonElement>();
  const { submitted, data } = await invokeModal<boolean | undefined>({
    title,
    topIcon,
    topIconColor,
    hideCloseIcon: Boolean(cancelButtonText),
    firstFocus: primaryButton,
    content: <ConfirmContent {...options} primaryButton={primaryButton} />,
  });
  return submitted ? data : await noAnswer();
}

interface ConfirmContentProps extends ConfirmOptions, ModalContentProps<boolean | undefined> {
  primaryButton: RefObject<HTMLButtonElement | null>;
}

function ConfirmContent({ primaryButton, ...props }: ConfirmContentProps) {
  const { message, checkboxLabel, messageCheckbox, messageBottom, showBottomHr, onSubmit, onCancel } = props;
  const { buttonText = "Okay", buttonClass, buttonTextTrackKey, cancelButtonText, buttonLayout } = props;
  const [isChecked, setIsChecked] = useState(props.checkboxChecked ?? true);

  const submit = () => onSubmit?.(checkboxLabel ? isChecked : undefined);
  const cancel = () => {
    props.cancelButtonCallback?.();
    onCancel?.();
  };

  const handleKey = useEffectEvent((event: KeyboardEvent) => {
    // Enter on another button or link triggers that one. A key held down since before the question is no answer.
    const isTaken = event.target instanceof Element && event.target.closest("button, a");
    if (event.key === "Enter" && !event.repeat && !isTaken) submit();
  });
  useEffect(() => {
    const dialog = primaryButton.current?.closest("dialog");
    const listener = (event: KeyboardEvent) => handleKey(event);
    dialog?.addEventListener("keydown", listener);
    return () => dialog?.removeEventListener("keydown", listener);
  }, [primaryButton]);

  return (
    <>
      {typeof message === "string" ? <p>{message}</p> : message}
      {messageCheckbox}
      {checkboxLabel && (
        <Checkbox {...getElTrackAttrs("ConfirmCheckbox")} checked={isChecked} onChange={setIsChecked}>
          {checkboxLabel}
        </Checkbox>
      )}
      {(showBottomHr || (messageBottom && !checkboxLabel)) && <Divider />}
      {messageBottom && <p>{messageBottom}</p>}
      <ModalButtons layout={buttonLayout}>
        <PrimaryButton
          {...getElTrackAttrs(buttonTextTrackKey, "submit")}
          ref={primaryButton}
          size="large"
          intent={props.buttonIntent ?? (buttonClass === "__Red" ? "destructive" : "default")}
          onClick={submit}
        >
          {buttonText}
        </PrimaryButton>
        {cancelButtonText && (
          <TextButton
            {...getElTrackAttrs(buttonTextTrackKey, "cancel")}
            size="large"
            intent={props.cancelButtonIntent}
            onClick={cancel}
          >
            {cancelButtonText}
          </TextButton>
        )}
      </ModalButtons>
    </>
  );
}
