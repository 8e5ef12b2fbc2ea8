/*
 * Opens a modal with a text area for a backup's description and resolves with the text as it was
 * when the user clicked the button. The draft lives in the state of the content, so a cancel
 * discards it. Nothing is saved here, which leaves that to the caller.
 */
import { useState } from "react";
import { TEXT_DESCRIPTION_INPUT_MAX } from "../../shared/constants/backup.ts";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { TextArea } from "../_components/inputs/TextArea.tsx";
import { DialogEnd } from "../_components/modals/DialogEnd.tsx";
import { invokeModal, type ModalContentProps } from "../_modals/invokeModal.tsx";
import { noAnswer } from "../_modals/noAnswer.ts";

interface EditBackupDescriptionContentProps {
  /** Missing if the backup has none. */
  currentDescription: string | undefined;
  placeholder?: string;
}

/** Lets the user change the description of a backup. Resolves only if they do. */
export async function editBackupDescription(backup: EditBackupDescriptionContentProps): Promise<string> {
  // The default makes a submit without data count as an empty description.
  const { submitted, data = "" } = await invokeModal<string>({
    title: "Edit description",
    content: <EditBackupDescriptionContent {...backup} />,
  });
  // The check is on `submitted`, not on the text, because an empty text is an answer too: it is
  // how the user removes a description.
  return submitted ? data : await noAnswer();
}

function EditBackupDescriptionContent(props: EditBackupDescriptionContentProps & ModalContentProps<string>) {
  const { currentDescription = "", placeholder, onSubmit, onCancel } = props;
  // The current description is only the initial value. If the prop changed while the modal is
  // open, the draft would stay as it is.
  const [description, setDescription] = useState(currentDescription);
  return (
    <>
      <TextArea
        aria-label="Description"
        placeholder={placeholder}
        maxlength={TEXT_DESCRIPTION_INPUT_MAX}
        value={description}
        onChange={(event) => setDescription(event.target.value)}
      />
      <DialogEnd onCancel={onCancel}>
        <PrimaryButton size="large" onClick={() => onSubmit?.(description)}>
          Update
        </PrimaryButton>
      </DialogEnd>
    </>
  );
}
