import type { IpcEvents } from "../../shared/ipc/messages.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { ProgressBar } from "../_components/feedback/ProgressBar.tsx";
import { TarnModal } from "../_components/modals/TarnModal.tsx";
import { invokeModal } from "../_modals/invokeModal.tsx";
import { BackupPasswordPromptContent } from "./BackupPasswordPromptContent.tsx";

/** Whether the window is covered while the main process goes on. */
let isCovered = false;

/** Asks for the password of a backup that the main process can't open, and covers the window while it goes on. */
export async function askForBackupPassword(
  ...[{ provider, ownerEmail, loadingTitle }, replyChannel]: IpcEvents["backup:requestPassword"]
): Promise<void> {
  const { submitted, data } = await invokeModal<{ password: string }>({
    title: "Enter custom backup password",
    shouldCloseOnOverlayClick: false,
    content: (
      <BackupPasswordPromptContent
        ownerEmail={ownerEmail || "this account"}
        providerName={provider === "dropbox" ? "Dropbox" : "Google Drive"}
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

/** Another modal may have taken its place, with something that the user has not read yet. */
export function closePasswordModal(): void {
  if (isCovered) TarnModal.onRequestClose();
}
