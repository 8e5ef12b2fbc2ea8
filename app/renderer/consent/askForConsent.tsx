import { createRef, type ComponentProps } from "react";
import { isOrvelBeta, isUiAutomationMode } from "../../shared/helpers/buildChannel.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { UserData } from "../_helpers/mainProcess.ts";
import { invokeModal } from "../_modals/invokeModal.tsx";
import { ConsentQuestion } from "./ConsentQuestion.tsx";

type ConsentRecord = "error-reporting" | "data-collection";

/** Whether the user has answered the question, with yes or no. */
function isAnswered(record: ConsentRecord): boolean {
  return UserData.get<{ enabled: boolean | null }>(record, { enabled: null }).enabled !== null;
}

const isNobodyAsked = () => isUiAutomationMode() || isOrvelBeta();

/** Asks the consent questions that the user has not answered yet, one at a time. */
export function askForMissingConsent(): void {
  if (isNobodyAsked()) return;
  if (!isAnswered("error-reporting")) invokeErrorReportingModal();
  else if (!isAnswered("data-collection")) invokeDataCollectionModal();
}

export function invokeErrorReportingModal(): void {
  const question = {
    title: "Is it ok to enable error reports?",
    reasons: [
      "Help us make Orvel better by enabling error reporting.",
      "This lets us find and fix bugs faster, helping you stay focused on building with WordPress!",
    ],
    yes: "Turn on error reporting",
  };
  ask("error-reporting", question, () => {
    sendIPCEvent("reinitSentry");
    if (!isNobodyAsked() && !isAnswered("data-collection")) invokeDataCollectionModal();
  });
}

export function invokeDataCollectionModal(): void {
  ask("data-collection", {
    title: "Is it ok to enable usage reporting?",
    reasons: [
      "Make Orvel better by enabling usage reporting.",
      "Let Orvel compile anonymous feature usage to help us prioritize and improve the tools you use most!",
    ],
    yes: "Turn on usage reporting",
  });
}

type Question = Pick<ComponentProps<typeof ConsentQuestion>, "title" | "reasons" | "yes">;

function ask(record: ConsentRecord, question: Question, onAnswer?: () => void): void {
  const yesButton = createRef<HTMLButtonElement>();
  invokeModal<boolean>({
    title: "Data Collection Modal",
    hideTitle: true,
    hideCloseIcon: true,
    shouldCloseOnEsc: false,
    shouldCloseOnOverlayClick: false,
    firstFocus: yesButton,
    content: <ConsentQuestion {...question} yesButton={yesButton} />,
  })
    .then(({ submitted, data: enabled }) => {
      // If another modal has replaced the question, there is no answer.
      if (!submitted) return;
      UserData.set(record, { enabled });
      onAnswer?.();
    })
    .catch(reportError);
}
