/*
 * Asks for an optional description before a backup is made, and shows the account that will get
 * it. The text lives in the state of BackupContents until the button passes it to onSubmit;
 * createBackupModal then returns it to the caller, which starts the backup. Nothing is backed up
 * here. The user can also open the site's ignore file from the dialog, which stays open meanwhile.
 */
import { useState } from "react";
import {
  IGNORE_FILE_NAME,
  type StorageProvider,
  TEXT_DESCRIPTION_INPUT_MAX,
} from "../../../shared/constants/backup.ts";
import { joinPaths } from "../../../shared/helpers/joinPaths.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { DialogSection } from "./DialogSection.tsx";
import { PrimaryButton } from "../../_components/buttons/PrimaryButton.tsx";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import { ProviderLogo } from "../../_components/icons/ProviderLogo.tsx";
import { TextArea } from "../../_components/inputs/TextArea.tsx";
import { DialogEnd } from "../../_components/modals/DialogEnd.tsx";
import { Divider } from "../../_components/text/Divider.tsx";
import { Text } from "../../_components/text/Text.tsx";
import { TextBase } from "../../_components/text/TextBase.tsx";
import { Title } from "../../_components/text/Title.tsx";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import { invokeModal, type ModalContentProps } from "../../_modals/invokeModal.tsx";
import { noAnswer } from "../../_modals/noAnswer.ts";
import styles from "./backups.module.css";

interface BackupContentsProps {
  site: Site;
  provider: StorageProvider;
  /** Of the account that will hold the backup. */
  email: string;
}

/** Asks for the description of a new backup. Resolves only if the user wants one. */
export async function createBackupModal(backup: BackupContentsProps): Promise<string> {
  // A click beside the dialog doesn't close it and there is no close icon, so a stray click can't
  // discard a description. The title is hidden because the content brings its own. If a submit
  // carries no data, the description is an empty text.
  const { submitted, data = "" } = await invokeModal<string>({
    title: "Back up site",
    hideTitle: true,
    hideCloseIcon: true,
    shouldCloseOnOverlayClick: false,
    content: <BackupContents {...backup} />,
  });
  // The test is on submitted and not on the text, since the description may be left empty.
  // Submitting a blank field returns "" and the backup goes ahead, while a cancel ends in noAnswer
  // and gives the caller no text.
  return submitted ? data : await noAnswer();
}

function BackupContents(props: BackupContentsProps & ModalContentProps<string>) {
  const { site, provider, email, onSubmit, onCancel } = props;
  // Passed on as typed, without trimming. The limit on its length is left to the TextArea.
  const [description, setDescription] = useState("");
  // The main process creates the file if the site has none yet.
  const editIgnoreFile = () => ipcAsync("backup:openFileAtPath", joinPaths(site.longPath, IGNORE_FILE_NAME));
  // Opening the ignore file is separate from the answer: it neither submits nor cancels, and a
  // failure goes to reportError while the dialog and its text remain.
  return (
    <>
      <Title>Create a backup</Title>
      <Divider />
      <DialogSection title="Back up to:">
        <p className={styles.account}>
          <ProviderLogo provider={provider} />
          <TextBase dimmed>{email}</TextBase>
        </p>
      </DialogSection>
      <TextArea
        label="Add a description"
        maxlength={TEXT_DESCRIPTION_INPUT_MAX}
        value={description}
        onChange={(event) => setDescription(event.target.value)}
      />
      <DialogSection title="Ignore files">
        <Text dimmed>Add any file(s) here that you'd like to exclude from this backup:</Text>
        <TextButton onClick={() => void editIgnoreFile().catch(reportError)}>Edit files to ignore</TextButton>
      </DialogSection>
      <Divider />
      <DialogEnd onCancel={onCancel}>
        <PrimaryButton size="large" onClick={() => onSubmit?.(description)}>
          Back up site
        </PrimaryButton>
      </DialogEnd>
    </>
  );
}
