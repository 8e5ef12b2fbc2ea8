import { ChevronDown, Folder } from "lucide-react";
import { getElTrackAttrs } from "../../../../shared/analytics/trackElements.ts";
import { ConnectFileInfoType } from "../../../../shared/constants/connect.ts";
import { Icon } from "../../../_components/Icon.tsx";
import { Text } from "../../../_components/text/Text.tsx";
import type { DezorOzizTreeNode } from "../../../_stores/connect/DezorOzizViewerStoreHelpers.ts";
import styles from "./DezorOzizViewer.module.css";

interface DezorOzizViewerFilenameProps {
  node: DezorOzizTreeNode;
  isOpen: boolean;
  onToggle: () => void;
}

/** A file or folder, with a line for each folder that it is in. */
export function DezorOzizViewerFilename({ node, isOpen, onToggle }: DezorOzizViewerFilenameProps) {
  const { children, filename, path, treeDepth, type } = node;
  const isFolder = type === ConnectFileInfoType.MKDIR;
  const name = (
    <>
      {isFolder && <Icon of={Folder} filled={children !== undefined && !isOpen} />}
      <Text ellipsis>{isFolder ? `${filename}/` : filename}</Text>
    </>
  );
  return (
    <div className={styles.filename}>
      {Array.from({ length: treeDepth }, (_, level) => (
        <i key={level} />
      ))}
      {children ? (
        <button
          {...getElTrackAttrs("DezorOzizCellRendererFolderToggle", path)}
          type="button"
          // The arrow keys open and close it from its check box.
          tabIndex={-1}
          aria-expanded={isOpen}
          onClick={onToggle}
        >
          <Icon of={ChevronDown} size={14} />
          {name}
        </button>
      ) : (
        <span>{name}</span>
      )}
    </div>
  );
}
