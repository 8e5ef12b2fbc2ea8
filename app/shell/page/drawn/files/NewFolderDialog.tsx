import { useRef, useState } from "react";
import { PrimaryButton } from "../../../../renderer/_components/buttons/PrimaryButton.tsx";
import { BasicInput } from "../../../../renderer/_components/inputs/BasicInput.tsx";
import { DialogFrame } from "../../../../renderer/_components/modals/DialogFrame.tsx";
import { findNameProblem } from "./fileNames.ts";
import styles from "./files.module.css";

interface NewFolderDialogProps {
  isOpen: boolean;
  folder: string;
  /** Returns the new folder's path, or rejects with a message for the user. */
  create: (name: string) => Promise<string>;
  onClose: (created: string | null) => void;
}

export function NewFolderDialog({ isOpen, folder, create, onClose }: NewFolderDialogProps) {
  const [name, setName] = useState("");
  const [problem, setProblem] = useState("");
  const field = useRef<HTMLInputElement>(null);

  const close = (created: string | null) => {
    setName("");
    setProblem("");
    onClose(created);
  };

  const submit = async () => {
    const wanted = name.trim();
    const found = findNameProblem(wanted, folder);
    if (found) return setProblem(found);
    try {
      close(await create(wanted));
    } catch (error) {
      setProblem(error instanceof Error ? error.message : String(error));
    }
  };

  return (
    <DialogFrame isOpen={isOpen} title="New folder" firstFocus={field} onCancel={() => close(null)}>
      <form
        className={styles.form}
        onSubmit={(event) => {
          event.preventDefault();
          if (name.trim()) void submit();
        }}
      >
        <BasicInput
          ref={field}
          label="Name"
          size="large"
          value={name}
          invalidText={problem}
          onChange={(event) => {
            setName(event.target.value);
            setProblem("");
          }}
        />
        <PrimaryButton type="submit" size="large" disabled={!name.trim()}>
          Create folder
        </PrimaryButton>
      </form>
    </DialogFrame>
  );
}
