import { ArrowLeft, ArrowRight } from "lucide-react";
import { observer } from "mobx-react-lite";
import { ConnectDirection, ConnectInfoStatus, ConnectSyncOperation } from "../../../../shared/constants/connect.ts";
import { Icon } from "../../../_components/Icon.tsx";
import { Checkbox } from "../../../_components/inputs/Checkbox.tsx";
import { VirtualTable } from "../../../_components/lists/VirtualTable.tsx";
import type { ConnectEnvironment } from "../../../_stores/connect/ConnectHostAdapterConfig.ts";
import {
  describeSide,
  isCarriedOut,
  type DezorOzizTreeNode,
} from "../../../_stores/connect/DezorOzizViewerStoreHelpers.ts";
import { useRootStores } from "../../../_stores/useRootStores.ts";
import { ChangeCount } from "./ChangeCount.tsx";
import styles from "./DezorOzizViewer.module.css";
import { DezorOzizViewerFilename } from "./DezorOzizViewerFilename.tsx";
import { useRowKeys } from "./useRowKeys.ts";

/** As high as `--size-row-compact`. */
const ROW_HEIGHT = 30;

/** The files as a tree, with a check box for each. */
export const DezorOzizViewerTable = observer(function DezorOzizViewerTable(props: { environment: ConnectEnvironment }) {
  const { $dezorOzizViewer } = useRootStores().$root;
  const { dataFiltered: rows = [], directoryOpenStateMap, rootTreeNode, details } = $dezorOzizViewer;
  const isOpen = ({ path }: DezorOzizTreeNode) => directoryOpenStateMap.get(path) !== false;
  const toggle = (folder: DezorOzizTreeNode) => $dezorOzizViewer.onCloseToggleDirectory(folder);
  const { reachablePath, tableProps, rowProps } = useRowKeys({ rows, rowHeight: ROW_HEIGHT, isOpen, toggle });

  const drawHeader = (key: string) => {
    if (key === "selected") {
      return (
        <Checkbox
          aria-label="All files"
          checked={rootTreeNode?.selected ?? false}
          onChange={(selected) => $dezorOzizViewer.onChangeRootSelected(selected)}
        />
      );
    }
    if (key !== "gtlt") return null;
    const isPull = details?.connectDirection === ConnectDirection.PULL;
    return (
      <span className={styles.changes} role="img" aria-label="Changes">
        <Icon of={isPull ? ArrowLeft : ArrowRight} />
      </span>
    );
  };

  const drawCell = (key: string, node: DezorOzizTreeNode, change: (value: unknown) => void) => {
    switch (key) {
      case "selected":
        return (
          <Checkbox
            aria-label={node.path.slice(2)}
            aria-expanded={node.children && isOpen(node)}
            tabIndex={node.path === reachablePath ? 0 : -1}
            checked={node.selected}
            onChange={change}
          />
        );
      case "filename":
        return <DezorOzizViewerFilename node={node} isOpen={isOpen(node)} onToggle={() => toggle(node)} />;
      case "gtlt":
        return <span className={styles.changes}>{drawChanges(node, isOpen(node))}</span>;
      default: {
        const text = isKept(node) ? "" : describeSide(node, key as "local" | "remote");
        return <span data-status={text}>{text}</span>;
      }
    }
  };

  return (
    <div className={styles.files} {...tableProps}>
      <VirtualTable
        aria-label="Files"
        data={rows}
        rowKey="path"
        rowHeight={ROW_HEIGHT}
        headerHeight={36}
        headers={[
          { key: "selected", width: 28 },
          { key: "filename", title: "Filename" },
          { key: "local", title: "Local", width: 142 },
          { key: "gtlt", width: 96 },
          { key: "remote", title: <span className={styles.name}>{props.environment}</span>, width: 126 },
        ]}
        cellRenderer={(key, node, _isHeader, change) => (node ? drawCell(key, node, change) : drawHeader(key))}
        rowRenderer={(node, row) => (
          <div className={styles.row} data-selected={node.selected !== false} {...rowProps(node)}>
            {row}
          </div>
        )}
        onChangeRowData={(change) => $dezorOzizViewer.onChangeRowData(change)}
      />
    </div>
  );
});

/** Whether a folder stays that would be deleted if all of it were ticked. */
const isKept = (node: DezorOzizTreeNode) => node.selected === "mixed" && !isCarriedOut(node);

function drawChanges(node: DezorOzizTreeNode, isOpen: boolean) {
  if (node.childrenSummary && !isOpen) {
    const { add, rm } = node.childrenSummary;
    return (
      <>
        {add > 0 && <ChangeCount change="add" count={add} />}
        {rm > 0 && <ChangeCount change="rm" count={rm} />}
      </>
    );
  }
  const isNew = [describeSide(node, "local"), describeSide(node, "remote")].includes(ConnectInfoStatus.ADD);
  if (isNew) return <ChangeCount change="add" />;
  return node.syncOperation === ConnectSyncOperation.RM && !isKept(node) && <ChangeCount change="rm" />;
}
