import { BACKUP_PASSWORD_CANCELLED_MESSAGE } from "../../../shared/constants/backup.ts";
import type { BackupRequests } from "../../../shared/ipc/backupMessages.ts";
import { showWaitingModal } from "../../_backups/showWaitingModal.tsx";
import { PrimaryButton } from "../../_components/buttons/PrimaryButton.tsx";
import { ModalButtons } from "../../_components/modals/ModalButtons.tsx";
import { Divider } from "../../_components/text/Divider.tsx";
import { Text } from "../../_components/text/Text.tsx";
import { ipcAsync, type IpcAsyncError } from "../../_helpers/ipcAsync.ts";
import { invokeModal, type ModalContentProps } from "../../_modals/invokeModal.tsx";
import { noAnswer } from "../../_modals/noAnswer.ts";
import { toastHelper } from "../../_modals/toastHelper.tsx";
import { CustomBackupPasswordContent } from "./CustomBackupPasswordContent.tsx";

type PasswordChange = Parameters<BackupRequests["backup:rekeyResticRepos"]>[0];

export const getPasswordTitle = (hasCustomPassword: boolean) =>
  hasCustomPassword ? "Edit backup password" : "Set a custom backup password";

/** Lets the user set, change or remove the password of a site's backups. Resolves only once it has changed. */
export async function editBackupPassword(
  backups: Omit<PasswordChange, "password">,
  hasCustomPassword: boolean,
): Promise<void> {
  const { submitted, data: password } = await invokeModal<string>({
    title: getPasswordTitle(hasCustomPassword),
    size: hasCustomPassword ? undefined : "medium",
    content: <CustomBackupPasswordContent hasCustomPassword={hasCustomPassword} />,
  });
  if (!submitted) await noAnswer();
  await changePassword({ ...backups, ...(password && { password }) });
}

async function changePassword(change: PasswordChange): Promise<void> {
  const [title, success] = change.password
    ? ["Updating password...", "Custom password updated"]
    : ["Removing password...", "Custom password removed"];
  const closeWaitingModal = showWaitingModal(title, "Do not close Orvel");
  try {
    await ipcAsync("backup:rekeyResticRepos", change);
  } catch (error) {
    closeWaitingModal();
    const { messageMain } = error as IpcAsyncError;
    // Those who don't know the old password have said so.
    if (messageMain === BACKUP_PASSWORD_CANCELLED_MESSAGE) await noAnswer();
    const { submitted } = await invokeModal({
      title: "Could not update password",
      content: <PasswordFailure reason={messageMain || "Failed to update password"} />,
    });
    return submitted ? await changePassword(change) : await noAnswer();
  }
  closeWaitingModal();
  toastHelper({ toastTrigger: "backup", toastType: "success", message: success });
}

function PasswordFailure({ reason, onSubmit }: { reason: string } & ModalContentProps<void>) {
  return (
    <>
      <Text dimmed>{reason}</Text>
      <Divider />
      <ModalButtons>
        <PrimaryButton size="large" onClick={() => onSubmit?.()}>
          Try again
        </PrimaryButton>
      </ModalButtons>
    </>
  );
}
