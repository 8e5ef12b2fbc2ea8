import { useState, type ReactNode } from "react";
import { getElTrackAttrs, type TrackedElement } from "../../shared/analytics/trackElements.ts";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { BasicInput } from "../_components/inputs/BasicInput.tsx";
import { ModalButtons } from "../_components/modals/ModalButtons.tsx";
import { invokeModal, type ModalContentProps } from "./invokeModal.tsx";
import { noAnswer } from "./noAnswer.ts";
import styles from "./form.module.css";

interface PromptOptions {
  title: string;
  message?: ReactNode;
  placeholder?: string;
  /** The entered text has to match this. */
  regex?: RegExp;
  /** Shown below the input while the text doesn't match. */
  errorText?: string;
  /** For checks that no pattern can make. Returns what is wrong with the text, which is shown below the input. */
  findProblem?: (text: string) => string | undefined;
  buttonText: string;
  buttonTextTrackKey?: TrackedElement;
  cancelButtonCallback?: () => void;
}

/** Asks for one line of text. The promise only resolves if the user enters some. */
export async function prompt(options: PromptOptions): Promise<string> {
  const { data: text } = await invokeModal<string>({
    title: options.title,
    hideCloseIcon: true,
    content: <PromptContent {...options} />,
  });
  return text?.trim() || (await noAnswer());
}

function PromptContent(props: PromptOptions & ModalContentProps<string>) {
  const { title, message, placeholder, regex, errorText, findProblem } = props;
  const { buttonText, buttonTextTrackKey, onSubmit, onCancel } = props;
  const [text, setText] = useState("");
  const isMismatch = regex !== undefined && text.search(regex) < 0;
  const problem = text === "" ? undefined : isMismatch ? (errorText ?? "") : findProblem?.(text);
  const isInvalid = problem !== undefined;
  const cancel = () => {
    props.cancelButtonCallback?.();
    onCancel?.();
  };

  return (
    <form
      className={styles.form}
      onSubmit={(event) => {
        event.preventDefault();
        onSubmit?.(text);
      }}
    >
      {message && <p>{message}</p>}
      <BasicInput
        size="large"
        aria-label={title}
        placeholder={placeholder}
        value={text}
        onChange={(event) => setText(event.target.value)}
        invalid={isInvalid}
        invalidText={problem}
      />
      <ModalButtons>
        <PrimaryButton
          {...getElTrackAttrs(buttonTextTrackKey)}
          type="submit"
          size="large"
          disabled={text === "" || isInvalid}
        >
          {buttonText}
        </PrimaryButton>
        <TextButton size="large" onClick={cancel}>
          Cancel
        </TextButton>
      </ModalButtons>
    </form>
  );
}
