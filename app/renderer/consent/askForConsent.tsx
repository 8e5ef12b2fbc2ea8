import { createRef, type ComponentProps } from "react";
import { isOrvelBeta, isUiAutomationMode } from "../../shared/helpers/buildChannel.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { UserData } from "../_helpers/mainProcess.ts";
import { readRecord } from "../_helpers/readRecord.ts";
import { invokeModal } from "../_modals/invokeModal.tsx";
import { ConsentQuestion } from "./ConsentQuestion.tsx";

type ConsentRecord = "error-reporting" | "data-collection";

/** Whether the user has answered the question, with yes or no. */
async function isAnswered(record: ConsentRecord): Promise<boolean> {
  return (await readRecord<{ enabled: boolean | null }>(record, { enabled: null })).enabled !== null;
}

const isNobodyAsked = () => isUiAutomationMode() || isOrvelBeta();

/** Asks the consent questions that the user has not answered yet, one at a time. */
export async function askForMissingConsent(): Promise<void> {
  if (isNobodyAsked()) return;
  if (!(await isAnswered("error-reporting"))) invokeErrorReportingModal();
  else if (!(await isAnswered("data-collection"))) invokeDataCollectionModal();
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
  ask("error-reporting", question, async () => {
    sendIPCEvent("reinitSentry");
    if (!isNobodyAsked() && !(await isAnswered("data-collection"))) invokeDataCollectionModal();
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

function ask(record: ConsentRecord, question: Question, onAnswer?: () => Promise<void>): void {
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
    .then(async ({ submitted, data: enabled }) => {
      // If another modal has replaced the question, there is no answer.
      if (!submitted) return;
      await UserData.set({ name: record, data: { enabled } });
      await onAnswer?.();
    })
    .catch(reportError);
}
