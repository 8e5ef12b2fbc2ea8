/*
 * Asks whether a site should be rolled back to a backup and shows which one it is. The dialog's
 * content reports through onSubmit or onCancel, invokeModal turns that into a result, and
 * confirmRestore lets its caller go on only after a submit.
 */
import { DateUtils } from "../../../shared/helpers/DateUtils.ts";
import type { BackupMetadata } from "../../../shared/types/BackupMetadata.ts";
import { PrimaryButton } from "../../_components/buttons/PrimaryButton.tsx";
import { DialogEnd } from "../../_components/modals/DialogEnd.tsx";
import { Divider } from "../../_components/text/Divider.tsx";
import { Text } from "../../_components/text/Text.tsx";
import { invokeModal, type ModalContentProps } from "../../_modals/invokeModal.tsx";
import { noAnswer } from "../../_modals/noAnswer.ts";
import styles from "./backups.module.css";

type ShownBackup = Pick<BackupMetadata, "timestamp" | "note">;

/** Resolves only if the user wants the site replaced by the backup. */
export async function confirmRestore(backup: ShownBackup): Promise<void> {
  // The content gets no onSubmit or onCancel here. Both are optional in its props, hence the "?."
  // where the button calls one.
  const { submitted } = await invokeModal({
    title: "Restore from backup",
    titleTag: "h1",
    content: <RestoreBackupContentsModal timestamp={backup.timestamp} note={backup.note} />,
  });
  // Returning normally after a cancel would let the caller go on, and SiteBackups sends the
  // restore request right after its await.
  if (!submitted) await noAnswer();
}

function RestoreBackupContentsModal(props: ShownBackup & ModalContentProps<void>) {
  const { timestamp, note, onSubmit, onCancel } = props;
  // The details appear if there is a time or a note, and each has its own check. A backup with a
  // time and an empty note shows "Created" alone; with neither, the whole block and its divider
  // are left out.
  return (
    <>
      <Text dimmed>
        We’ll roll back your site to the selected backup. Please note your site will be locked until the restore is
        complete.
      </Text>
      {(timestamp || note) && (
        <>
          <Divider />
          <div className={styles.backup}>
            <Text bold>Backup details:</Text>
            <dl className={styles.details}>
              {timestamp && (
                <>
                  <dt>Created</dt>
                  <dd>
                    {DateUtils.formatShortMonthDayYear(timestamp)} {DateUtils.formatHourMinute(timestamp)}
                  </dd>
                </>
              )}
              {note && (
                <>
                  <dt>Description</dt>
                  <dd>{note}</dd>
                </>
              )}
            </dl>
          </div>
        </>
      )}
      <Divider />
      <DialogEnd onCancel={onCancel}>
        <PrimaryButton size="large" onClick={() => onSubmit?.()}>
          Restore backup
        </PrimaryButton>
      </DialogEnd>
    </>
  );
}
