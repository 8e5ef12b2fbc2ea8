import { storageProviderNames } from "../../shared/constants/backup.ts";
import type { IpcEvents } from "../../shared/ipc/messages.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { invokeModal } from "../_modals/invokeModal.tsx";
import { BackupPasswordPromptContent } from "./BackupPasswordPromptContent.tsx";
import { showWaitingModal } from "./showWaitingModal.tsx";

let closeWaitingModal = () => {};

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
  if (submitted) closeWaitingModal = showWaitingModal(loadingTitle || "Please wait...");
  if (replyChannel) sendIPCEvent(replyChannel, { submitted, password: data?.password });
}

/** Closes the waiting modal, but not one that has replaced it and that the user may not have read yet. */
export function closePasswordModal(): void {
  closeWaitingModal();
}
