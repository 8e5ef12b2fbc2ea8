import { useEffect, useRef, useState } from "react";
import type { FileDialogOptions } from "../../../shell.ts";
import type { LayerConnection } from "../../LayerConnection.ts";
import { DialogFrame } from "../../../../renderer/_components/modals/DialogFrame.tsx";
import type { DialogProps } from "../LayerState.ts";
import { DialogBottom } from "./DialogBottom.tsx";
import type { Entry } from "./FileList.tsx";
import { matchesExtensions } from "./fileNames.ts";
import { FolderPane } from "./FolderPane.tsx";
import { selectAt, useFolder } from "./useFolder.ts";

interface OpenDialogProps extends DialogProps<string[] | null> {
  options: FileDialogOptions;
  connection: LayerConnection;
}

/** Answers with the paths of existing files or folders, or with null if the user cancels. */
export function OpenDialog({ options, connection, isOpen, onAnswer, onGone }: OpenDialogProps) {
  const { defaultPath = "", filters, properties = ["openFile"] } = options;
  const choosesFolders = properties.includes("openDirectory");
  const choosesFiles = properties.includes("openFile") || !choosesFolders;
  const isMulti = properties.includes("multiSelections");

  const folder = useFolder(connection);
  const [filter, setFilter] = useState(0);
  const list = useRef<HTMLDivElement>(null);

  const { start } = folder;
  useEffect(() => void start(defaultPath), [start, defaultPath]);

  const canChoose = (entry: Entry) =>
    entry.isFolder ? choosesFolders : choosesFiles && matchesExtensions(entry.name, filters?.[filter]?.extensions);
  const selected = folder.entries.filter((entry) => folder.selection.paths.has(entry.path));
  const chosen = selected.filter(canChoose);

  const choose = () => {
    if (chosen.length > 0) onAnswer(chosen.map((entry) => entry.path));
    else if (selected[0]) folder.open(selected[0].path);
    else if (folder.listing) onAnswer([folder.listing.path]);
  };

  const kind = choosesFiles ? "file" : "folder";
  return (
    <DialogFrame
      isOpen={isOpen}
      title={options.title || `${choosesFiles ? "Open" : "Choose"} ${kind}${isMulti ? "s" : ""}`}
      size="wide"
      firstFocus={list}
      onCancel={() => onAnswer(null)}
      onGone={onGone}
    >
      <FolderPane
        folder={folder}
        connection={connection}
        list={list}
        canChoose={canChoose}
        isMulti={isMulti}
        canCreateFolders={properties.includes("createDirectory")}
        onSelect={folder.select}
        onOpenFile={(entry) => onAnswer((chosen.length > 0 ? chosen : [entry]).map((each) => each.path))}
      />
      <DialogBottom
        filters={filters}
        filter={filter}
        onFilter={(next) => {
          setFilter(next);
          folder.select(selectAt(folder.entries, ""));
        }}
        button={options.buttonLabel || (choosesFiles ? "Open" : "Choose")}
        // If nothing is selected, the shown folder itself is chosen.
        isReady={chosen.length > 0 || selected[0]?.isFolder === true || (choosesFolders && folder.listing !== null)}
        onChoose={choose}
        onCancel={() => onAnswer(null)}
      />
    </DialogFrame>
  );
}
