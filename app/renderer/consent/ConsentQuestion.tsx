import type { RefObject } from "react";
import { ORVELWP_LINKS } from "../../shared/constants/links.ts";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { Mark } from "../_components/Mark.tsx";
import { ModalButtons } from "../_components/modals/ModalButtons.tsx";
import { Title } from "../_components/text/Title.tsx";
import type { ModalContentProps } from "../_modals/invokeModal.tsx";
import styles from "./ConsentQuestion.module.css";

interface ConsentQuestionProps extends ModalContentProps<boolean> {
  title: string;
  /** One paragraph each. */
  reasons: readonly string[];
  yes: string;
  yesButton: RefObject<HTMLButtonElement | null>;
}

export function ConsentQuestion({ title, reasons, yes, yesButton, onSubmit }: ConsentQuestionProps) {
  return (
    <>
      <Mark className={styles.mark} />
      <Title>{title}</Title>
      {reasons.map((reason) => (
        <p key={reason}>{reason}</p>
      ))}
      <p className={styles.later}>
        You can change this in Preferences (under Advanced) at any time.{" "}
        <TextButtonExternal inline href={ORVELWP_LINKS.DATA_REPORTING}>
          Learn more
        </TextButtonExternal>
      </p>
      <ModalButtons>
        <PrimaryButton ref={yesButton} size="large" onClick={() => onSubmit?.(true)}>
          {yes}
        </PrimaryButton>
        <TextButton size="large" onClick={() => onSubmit?.(false)}>
          No, thanks
        </TextButton>
      </ModalButtons>
    </>
  );
}
