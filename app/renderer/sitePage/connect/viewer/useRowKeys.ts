import { useRef, useState, type HTMLAttributes, type KeyboardEvent, type RefAttributes } from "react";
import type { DezorOzizTreeNode } from "../../../_stores/connect/DezorOzizViewerStoreHelpers.ts";

interface RowKeys {
  /** Those outside closed folders. */
  rows: readonly DezorOzizTreeNode[];
  rowHeight: number;
  isOpen: (folder: DezorOzizTreeNode) => boolean;
  toggle: (folder: DezorOzizTreeNode) => void;
}

/**
 * Lets the arrow keys move from check box to check box, and open and close folders. The Tab key stops only at the row with
 * `reachablePath`, since nobody would get past thousands.
 */
export function useRowKeys({ rows, rowHeight, isOpen, toggle }: RowKeys) {
  const [lastPath, setLastPath] = useState<string>();
  const [drawnRows] = useState(() => new Map<string, HTMLElement>());
  /** Gets the focus as soon as the table has drawn it. */
  const awaitedPath = useRef<string>(undefined);
  const lastIndex = Math.max(
    0,
    rows.findIndex(({ path }) => path === lastPath),
  );

  const focusRow = (index: number, table: Element | null) => {
    const path = rows[index]?.path;
    if (path === undefined) return;
    const row = drawnRows.get(path);
    if (row) return findBox(row)?.focus();
    awaitedPath.current = path;
    table?.scrollTo({ top: index * rowHeight - table.clientHeight / 2 });
  };

  const handleKey = (event: KeyboardEvent<HTMLElement>, node: DezorOzizTreeNode) => {
    const index = rows.indexOf(node);
    const isFolder = node.children !== undefined;
    const targets: Partial<Record<string, number>> = {
      ArrowDown: index + 1,
      ArrowUp: index - 1,
      ArrowRight: isFolder ? index + 1 : index,
      ArrowLeft: rows.findIndex(({ path }) => path === node.parentPath),
      Home: 0,
      End: rows.length - 1,
    };
    const target = targets[event.key];
    if (target === undefined || event.altKey || event.ctrlKey || event.metaKey) return;
    event.preventDefault();
    if (isFolder && event.key === (isOpen(node) ? "ArrowLeft" : "ArrowRight")) toggle(node);
    else focusRow(target, event.currentTarget.closest('[role="table"]'));
  };

  const rowProps = (node: DezorOzizTreeNode): HTMLAttributes<HTMLElement> & RefAttributes<HTMLDivElement> => ({
    ref: (row) => {
      if (!row) return;
      drawnRows.set(node.path, row);
      if (awaitedPath.current === node.path) {
        awaitedPath.current = undefined;
        findBox(row)?.focus();
      }
      return () => void drawnRows.delete(node.path);
    },
    onFocus: () => setLastPath(node.path),
    onKeyDown: (event) => handleKey(event, node),
  });

  /** From the header, and from the table itself, which has the focus while it is scrolled. */
  const enterRows = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key !== "ArrowDown" || event.defaultPrevented) return;
    event.preventDefault();
    focusRow(lastIndex, event.currentTarget.querySelector('[role="table"]'));
  };

  return { reachablePath: rows[lastIndex]?.path, rowProps, tableProps: { onKeyDown: enterRows } };
}

const findBox = (row: HTMLElement) => row.querySelector("input");
