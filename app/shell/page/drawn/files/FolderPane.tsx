/*
 * Lays out the path line, the places and the file list around a Folder object that the caller
 * passes in. Going up, typing a path, picking a place and opening a folder row all call methods of
 * that object, and the new path, entries and selection come back through it. Files are passed to
 * the caller instead. The only state kept here is the unfinished path text and whether the dialog
 * for a new folder is open.
 */
import { ArrowUp } from "lucide-react";
import { useState, type RefObject } from "react";
import { Button } from "../../../../renderer/_components/buttons/Button.tsx";
import { IconButton } from "../../../../renderer/_components/buttons/IconButton.tsx";
import { LoadingIndicator } from "../../../../renderer/_components/feedback/LoadingIndicator.tsx";
import { Icon } from "../../../../renderer/_components/Icon.tsx";
import { BasicInput } from "../../../../renderer/_components/inputs/BasicInput.tsx";
import type { LayerConnection } from "../../LayerConnection.ts";
import { FileList, type Entry, type Selection } from "./FileList.tsx";
import styles from "./files.module.css";
import { NewFolderDialog } from "./NewFolderDialog.tsx";
import type { Folder } from "./useFolder.ts";

interface FolderPaneProps {
  folder: Folder;
  connection: LayerConnection;
  /**
   * Owned by the caller and passed on to FileList, which measures and scrolls the element through
   * it.
   */
  list: RefObject<HTMLDivElement | null>;
  /**
   * Decides about files and folders alike. A folder it rejects can still be opened from the list.
   */
  canChoose: (entry: Entry) => boolean;
  isMulti: boolean;
  canCreateFolders: boolean;
  /**
   * Only reports the change. The list shows folder.selection, so the caller has to store the new
   * selection there for it to become visible.
   */
  onSelect: (selection: Selection) => void;
  /** Called on a double click or Enter on a file. */
  onOpenFile: (entry: Entry) => void;
}

/** The part that file dialogs share: going to a folder, and the list of what is in it. */
export function FolderPane(props: FolderPaneProps) {
  const { folder, connection, list, canChoose, isMulti, canCreateFolders, onSelect, onOpenFile } = props;
  // Problem is shown only when loading is over and there are no entries, in place of the note
  // about an empty folder. During loading the entries stay drawn, together with the indicator.
  const { path, listing, entries, places, problem, isLoading } = folder;
  // Null means that the field isn't being edited and shows the path of the folder. An empty string
  // is an edit too, which is why the code tests for null and doesn't treat "" as missing.
  const [typedPath, setTypedPath] = useState<string | null>(null);
  const [isNaming, setIsNaming] = useState(false);

  return (
    <>
      <form
        className={styles.line}
        onSubmit={(event) => {
          // Without this the browser would submit the form and load a page.
          event.preventDefault();
          // Enter in an unedited field opens nothing.
          if (typedPath !== null) folder.openTyped(typedPath);
          // Ends the edit, so the field follows the folder's path again, whatever came of the
          // typed one. Leaving the field does the same without opening anything.
          setTypedPath(null);
        }}
      >
        <div className={styles.up}>
          <IconButton
            icon={<Icon of={ArrowUp} />}
            aria-label="Go up"
            title="Go up"
            disabled={listing?.parent === null}
            onClick={folder.goUp}
          />
        </div>
        <div className={styles.field}>
          <BasicInput
            aria-label="Path"
            size="large"
            value={typedPath ?? path}
            onChange={(event) => setTypedPath(event.target.value)}
            onBlur={() => setTypedPath(null)}
          />
        </div>
        {canCreateFolders && (
          <Button size="large" disabled={!listing} onClick={() => setIsNaming(true)}>
            New folder
          </Button>
        )}
      </form>
      <div className={styles.body}>
        <nav className={styles.places} aria-label="Places">
          {places.map((place) => (
            <button
              key={place.path}
              type="button"
              className={styles.place}
              aria-current={place.path === path || undefined}
              onClick={() => folder.open(place.path)}
            >
              {place.label}
            </button>
          ))}
        </nav>
        <div className={styles.files} aria-busy={isLoading}>
          <FileList
            ref={list}
            entries={entries}
            selection={folder.selection}
            onSelect={onSelect}
            canChoose={canChoose}
            isMulti={isMulti}
            onOpen={(entry) => (entry.isFolder ? folder.open(entry.path) : onOpenFile(entry))}
            onUp={folder.goUp}
          />
          {isLoading ? (
            <div className={styles.note}>
              <LoadingIndicator />
            </div>
          ) : (
            entries.length === 0 && (
              <p className={styles.note} role="status">
                {problem || "This folder is empty."}
              </p>
            )
          )}
        </div>
      </div>
      <NewFolderDialog
        isOpen={isNaming}
        folder={path}
        create={(name) => connection.call("createFolder", path, name)}
        onClose={(created) => {
          // Closes the dialog in either case. With a created path the pane then goes into the new
          // folder, otherwise it stays where it is.
          setIsNaming(false);
          if (created) folder.open(created);
        }}
      />
    </>
  );
}
