import { storageProviderNames } from "../../shared/constants/backup.ts";
import type { IpcEvents } from "../../shared/ipc/messages.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { ProgressBar } from "../_components/feedback/ProgressBar.tsx";
import { TarnModal } from "../_components/modals/TarnModal.tsx";
import { invokeModal } from "../_modals/invokeModal.tsx";
import { BackupPasswordPromptContent } from "./BackupPasswordPromptContent.tsx";

/** Whether the waiting modal is open. */
let isCovered = false;

/** Asks for the password of a backup that the main process can't open, then shows a waiting modal. */
export async function askForBackupPassword(
  ...[{ provider, ownerEmail, loadingTitle }, replyChannel]: IpcEvents["backup:requestPassword"]
): Promise<void> {
  const { submitted, data } = await invokeModal<{ password: string }>({
    title: "Enter custom backup password",
    shouldCloseOnOverlayClick: false,
    content: (
      <BackupPasswordPromptContent
        ownerEmail={ownerEmail || "this account"}
        providerName={storageProviderNames[provider]}
      />
    ),
  });
  if (submitted) {
    TarnModal.open({
      title: loadingTitle || "Please wait...",
      hideCloseIcon: true,
      shouldCloseOnEsc: false,
      shouldCloseOnOverlayClick: false,
      content: <ProgressBar stripes />,
      onClose: () => {
        isCovered = false;
      },
    });
    isCovered = true;
  }
  if (replyChannel) sendIPCEvent(replyChannel, { submitted, password: data?.password });
}

/** Closes the waiting modal, but not one that has replaced it and that the user may not have read yet. */
export function closePasswordModal(): void {
  if (isCovered) TarnModal.onRequestClose();
}
