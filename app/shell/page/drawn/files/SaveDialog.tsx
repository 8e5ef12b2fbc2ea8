import { useEffect, useRef, useState } from "react";
import { BasicInput } from "../../../../renderer/_components/inputs/BasicInput.tsx";
import type { FileDialogOptions } from "../../../shell.ts";
import type { LayerConnection } from "../../LayerConnection.ts";
import { DialogFrame } from "../../../../renderer/_components/modals/DialogFrame.tsx";
import type { DialogProps } from "../LayerState.ts";
import { MessageBox } from "../MessageBox.tsx";
import { DialogBottom } from "./DialogBottom.tsx";
import { findNameProblem, isSameName, joinPath, matchesExtensions, stemLength, withExtension } from "./fileNames.ts";
import styles from "./files.module.css";
import { FolderPane } from "./FolderPane.tsx";
import { useFolder } from "./useFolder.ts";

interface SaveDialogProps extends DialogProps<string | null> {
  options: FileDialogOptions;
  connection: LayerConnection;
}

/** Answers with a path for the file, or with null. If a file exists there, the user has agreed to replace it. */
export function SaveDialog({ options, connection, isOpen, onAnswer, onGone }: SaveDialogProps) {
  const { defaultPath = "", filters } = options;
  const folder = useFolder(connection);
  const [filter, setFilter] = useState(0);
  const [name, setName] = useState("");
  const [proposedName, setProposedName] = useState("");
  const [problem, setProblem] = useState("");
  const [replaced, setReplaced] = useState({ isAsking: false, name: "" });
  const list = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const extensions = filters?.[filter]?.extensions;

  const { start } = folder;
  useEffect(() => {
    void start(defaultPath).then((proposed) => {
      setName((typed) => typed || proposed);
      setProposedName(proposed);
    });
  }, [start, defaultPath]);

  // Users rarely change the extension, so only the part before it is selected.
  const firstExtensions = filters?.[0]?.extensions;
  useEffect(() => {
    if (proposedName) field.current?.setSelectionRange(0, stemLength(proposedName, firstExtensions));
  }, [proposedName, firstExtensions]);

  const save = async (typed: string) => {
    const found = findNameProblem(typed, folder.path);
    setProblem(found);
    if (found || !typed || !folder.listing) return;
    const wanted = withExtension(typed, extensions);
    // List the folder again: the file may be hidden, or created while the dialog was open.
    const { entries } = await connection.call("listFolder", folder.path, true).catch(() => folder);
    const existing = entries.find((entry) => isSameName(entry.name, wanted));
    if (existing?.isFolder) setProblem("A folder with this name already exists.");
    else if (existing) setReplaced({ isAsking: true, name: existing.name });
    else onAnswer(joinPath(folder.path, wanted));
  };

  return (
    <DialogFrame
      isOpen={isOpen}
      title={options.title || "Save file"}
      size="wide"
      firstFocus={field}
      onCancel={() => onAnswer(null)}
      onGone={onGone}
    >
      <form
        className={styles.line}
        onSubmit={(event) => {
          event.preventDefault();
          void save(name.trim());
        }}
      >
        <div className={styles.field}>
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
        </div>
      </form>
      <FolderPane
        folder={folder}
        connection={connection}
        list={list}
        canChoose={(entry) => !entry.isFolder && matchesExtensions(entry.name, extensions)}
        isMulti={false}
        canCreateFolders
        onSelect={(selection) => {
          folder.select(selection);
          const file = folder.entries.find((entry) => !entry.isFolder && selection.paths.has(entry.path));
          if (file) setName(file.name);
        }}
        onOpenFile={(entry) => void save(entry.name)}
      />
      <DialogBottom
        filters={filters}
        filter={filter}
        onFilter={setFilter}
        button={options.buttonLabel || "Save"}
        isReady={name.trim() !== "" && folder.listing !== null}
        onChoose={() => void save(name.trim())}
        onCancel={() => onAnswer(null)}
      />
      <MessageBox
        isOpen={isOpen && replaced.isAsking}
        isDestructive
        options={{
          type: "warning",
          title: `Replace “${replaced.name}”?`,
          message: "A file with this name already exists in this folder. What it holds now will be lost.",
          buttons: ["Replace file", "Cancel"],
        }}
        onAnswer={({ response }) => {
          setReplaced({ ...replaced, isAsking: false });
          if (response === 0) onAnswer(joinPath(folder.path, replaced.name));
        }}
      />
    </DialogFrame>
  );
}
