import { useState, type ComponentProps } from "react";
import { getElTrackAttrs, type TrackedElement } from "../../shared/analytics/trackElements.ts";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { TarnSelect } from "../_components/menus/TarnSelect.tsx";
import { ModalButtons } from "../_components/modals/ModalButtons.tsx";
import { invokeModal, type ModalContentProps } from "./invokeModal.tsx";
import { noAnswer } from "./noAnswer.ts";

interface SelectPromptOptions {
  title: string;
  message?: string;
  /** The option that is selected at first. */
  value?: string;
  buttonText: string;
  buttonTextTrackKey?: TrackedElement;
  /** The options, and any other props of the select. */
  tarnSelectProps: Omit<ComponentProps<typeof TarnSelect>, "value" | "onChange">;
}

/**
 * Lets the user choose one of several options. The promise only resolves if they do. For new screens: today's don't need
 * it.
 */
export async function selectPrompt(options: SelectPromptOptions): Promise<string> {
  const { data: value } = await invokeModal<string>({
    title: options.title,
    content: <SelectPromptContent {...options} />,
  });
  return value || (await noAnswer());
}

function SelectPromptContent(props: SelectPromptOptions & ModalContentProps<string>) {
  const { title, message, buttonText, buttonTextTrackKey, tarnSelectProps, onSubmit } = props;
  const [value, setValue] = useState(props.value ?? "");
  return (
    <>
      {message && <p>{message}</p>}
      <TarnSelect size="large" aria-label={title} {...tarnSelectProps} value={value} onChange={setValue} />
      <ModalButtons>
        <PrimaryButton
          {...getElTrackAttrs(buttonTextTrackKey)}
          size="large"
          disabled={value === ""}
          onClick={() => onSubmit?.(value)}
        >
          {buttonText}
        </PrimaryButton>
      </ModalButtons>
    </>
  );
}
