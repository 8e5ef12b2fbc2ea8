/*
 * Asks in a modal whether a backup should be deleted, and turns the answer into a promise that
 * callers await before they delete. The content only reports a click through `onSubmit` or
 * `onCancel`. Deleting is left to the caller.
 */
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { DialogEnd } from "../_components/modals/DialogEnd.tsx";
import { Divider } from "../_components/text/Divider.tsx";
import { Text } from "../_components/text/Text.tsx";
import { invokeModal, type ModalContentProps } from "../_modals/invokeModal.tsx";
import { noAnswer } from "../_modals/noAnswer.ts";

/** Resolves only if the user wants the backup deleted. */
export async function confirmDeleteBackup(kind: "backup" | "snapshot"): Promise<void> {
  const { submitted } = await invokeModal({
    title: (
      <>
        Are you sure you want to
        <br />
        delete this {kind}?
      </>
    ),
    content: <DeleteBackupContent />,
  });
  // After a cancel, this waits on `noAnswer` instead of returning. A plain return would look like
  // consent, and the caller would go on to delete the backup.
  if (!submitted) await noAnswer();
}

function DeleteBackupContent({ onSubmit, onCancel }: ModalContentProps<void>) {
  return (
    <>
      <Divider />
      <Text dimmed>
        This will remove the backup from your storage provider and it will no longer be shown in the backup list in
        Orvel.
      </Text>
      <Divider />
      <DialogEnd onCancel={onCancel}>
        <PrimaryButton size="large" intent="destructive" onClick={() => onSubmit?.()}>
          Delete backup
        </PrimaryButton>
      </DialogEnd>
    </>
  );
}
