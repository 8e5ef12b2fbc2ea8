import {
  ConnectFileInfoType,
  ConnectInfoStatus,
  ConnectRootTreeNodePath,
  ConnectSyncOperation,
} from "../../../shared/constants/connect.ts";
import type { ConnectFileInfo, ConnectManifestIndex, SyncInstructions } from "../../../shared/types/ConnectManifest.ts";

/** A row in the list of files. */
export interface DezorOzizTreeNode {
  filename: string;
  /** As in the instructions. That of the root is ".". */
  path: string;
  /** Folders that only hold others have none. */
  syncOperation: ConnectSyncOperation | undefined;
  type: ConnectFileInfoType | undefined;
  /** The file on both sides. Missing where there is none. */
  local: ConnectFileInfo | undefined;
  remote: ConnectFileInfo | undefined;
  /** "mixed" if only a part of the folder is ticked. */
  selected: boolean | "mixed";
  /** 0 for what lies directly in the public folder. */
  treeDepth: number;
  parentPath: string;
  children?: DezorOzizTreeNode[];
  /** What a transfer adds and removes in the folder. Keeps its last value while the folder isn't ticked. */
  childrenSummary?: { add: number; rm: number };
}

/** In display order. */
export type DezorOzizNodeMap = ReadonlyMap<string, DezorOzizTreeNode>;

/** False for closed folders, and "hidden" for folders in them. All others are open. */
export type DirectoryOpenStates = Map<string, boolean | "hidden">;

type IndexMap = ReadonlyMap<string, ConnectFileInfo>;

const { ADD, RM } = ConnectSyncOperation;
const { compare } = new Intl.Collator();

export const convertIndexToMap = ({ files }: ConnectManifestIndex): IndexMap =>
  new Map(files.map((file) => [file.path, file]));

/** Arranges the files of all instructions as a tree. Everything is ticked. */
export function convertIndexMapsToPathsWithNodeMap(
  instructions: SyncInstructions,
  localIndex: IndexMap,
  remoteIndex: IndexMap,
): DezorOzizNodeMap {
  // What is listed twice gets the later operation.
  const operations = new Map(
    Object.entries(instructions).flatMap(([operation, paths]) =>
      paths.map((path) => [path, operation as ConnectSyncOperation]),
    ),
  );
  const nodes = new Map<string, DezorOzizTreeNode>();
  const addNode = (path: string): DezorOzizTreeNode => {
    const known = nodes.get(path);
    if (known) return known;
    // The root has none.
    const parentPath = path.slice(0, Math.max(0, path.lastIndexOf("/")));
    const parent = parentPath ? addNode(parentPath) : undefined;
    const syncOperation = operations.get(path);
    const [local, remote] = syncOperation ? [localIndex.get(path), remoteIndex.get(path)] : [];
    const node: DezorOzizTreeNode = {
      filename: path.slice(path.lastIndexOf("/") + 1),
      path,
      syncOperation,
      type: syncOperation ? (local ?? remote)?.type : ConnectFileInfoType.MKDIR,
      local,
      remote,
      selected: true,
      treeDepth: parent?.parentPath ? parent.treeDepth + 1 : 0,
      parentPath,
    };
    nodes.set(path, node);
    if (parent) {
      parent.type = ConnectFileInfoType.MKDIR;
      (parent.children ??= []).push(node);
    }
    return node;
  };
  const root = addNode(ConnectRootTreeNodePath);
  for (const path of operations.keys()) addNode(path);

  const sorted = new Map<string, DezorOzizTreeNode>();
  const addSorted = (node: DezorOzizTreeNode) => {
    sorted.set(node.path, node);
    node.children?.sort((one, other) => compare(one.filename, other.filename)).forEach(addSorted);
  };
  addSorted(root);
  return sorted;
}

/**
 * Whether a transfer does what the row says. A folder that is deleted, or makes way for a file, takes everything with it: it
 * stays if only a part of it is ticked.
 */
export function isCarriedOut({ syncOperation, selected, children = [] }: DezorOzizTreeNode): boolean {
  if (syncOperation === undefined || selected === false) return false;
  return selected === true || (syncOperation !== RM && children.every((child) => child.syncOperation !== RM));
}

export function recursivelyProcessChildrenSelectedState({ children = [] }: DezorOzizTreeNode, selected: boolean): void {
  for (const child of children) {
    child.selected = selected;
    recursivelyProcessChildrenSelectedState(child, selected);
  }
}

/** Call this after a row was ticked or unticked. */
export function recursivelyProcessParentsSelectedState(node: DezorOzizTreeNode, nodes: DezorOzizNodeMap): void {
  const parent = nodes.get(node.parentPath);
  if (!parent) return;
  const isUniform = parent.children!.every(({ selected }) => selected === node.selected);
  parent.selected = isUniform ? node.selected : "mixed";
  recursivelyProcessParentsSelectedState(parent, nodes);
}

/** Counts anew what a transfer adds and removes in the folder and those below it. */
export function calculateChildrenSummary(folder: DezorOzizTreeNode): { add: number; rm: number } {
  const summary = { add: 0, rm: 0 };
  for (const child of folder.children ?? []) {
    if (child.selected === false) continue;
    if (isCarriedOut(child)) {
      if (child.syncOperation === ADD) summary.add++;
      if (child.syncOperation === RM) summary.rm++;
    }
    if (!child.children) continue;
    const { add, rm } = calculateChildrenSummary(child);
    summary.add += add;
    summary.rm += rm;
  }
  folder.childrenSummary = summary;
  return summary;
}

/** Closes an open folder, or opens a closed one. Folders in it that were closed before stay so. Returns whether it is closed. */
export function closeToggleDirectory(folder: DezorOzizTreeNode, states: DirectoryOpenStates): boolean {
  const closes = (states.get(folder.path) ?? true) === true;
  states.set(folder.path, !closes);
  const toggleNested = ({ children = [] }: DezorOzizTreeNode) => {
    for (const child of children) {
      if (child.type !== ConnectFileInfoType.MKDIR || states.get(child.path) === false) continue;
      states.set(child.path, closes ? "hidden" : true);
      toggleNested(child);
    }
  };
  toggleNested(folder);
  return closes;
}

/** What the column of one side says about a file. */
export function describeSide({ syncOperation, type, ...sides }: DezorOzizTreeNode, side: "local" | "remote"): string {
  const mtime = sides[side]?.mtime;
  if (syncOperation === RM) return mtime ? ConnectInfoStatus.RM : ConnectInfoStatus.ABSENT;
  if (syncOperation === ADD && !mtime) return ConnectInfoStatus.ADD;
  return mtime && type !== ConnectFileInfoType.MKDIR ? formatDate(new Date(mtime * 1000)) : "";
}

/** `12/18/2026 04:12pm` */
function formatDate(date: Date): string {
  const pad = (number: number) => String(number).padStart(2, "0");
  const hours = date.getHours();
  const day = [pad(date.getMonth() + 1), pad(date.getDate()), date.getFullYear()].join("/");
  return `${day} ${pad(hours % 12 || 12)}:${pad(date.getMinutes())}${hours < 12 ? "am" : "pm"}`;
}
