import { posix } from "node:path";
import type { ConnectArgs } from "../../../../shared/types/ConnectArgs.ts";
import { encodeName } from "./rsyncOutput.ts";

/** For rsync, what it deletes has to be missing on the side that sends. So it looks into this folder, which is empty. */
export const missingFolder = "missing";

/** One run of rsync. */
export interface TransferStep {
  args: string[];
  /** What `--files-from` names. Without it, the step is about everything. */
  fileList?: Buffer;
  /** Further rules about files. On Windows, a command line has no room for many. */
  rules?: Buffer;
  /** If it deletes files or folders: the folders around them. */
  parents?: string[];
  /** Whether it deletes folders whose places ticked files take in the next step. */
  makesWay?: boolean;
}

/**
 * Gives the steps that do to the ticked files what their list has promised, and nothing to others. People may have gone on
 * working since then: what is gone from the sending side is not deleted on the other one too, and what is new in a ticked
 * folder stays there.
 */
export function planTransfer({
  files = [],
  isDezorOziz,
  keepsNewerFiles,
  removedFiles = [],
}: ConnectArgs): TransferStep[] {
  if (!isDezorOziz && files.length === 0) return [{ args: [] }];
  const removed = new Set(removedFiles.flatMap(cleanPath));
  const transferred = files.flatMap(cleanPath).filter((path) => !removed.has(path));
  const emptied = findParents([...removed]);
  const isInRemoved = (path: string) => [...findParents([path])].some((parent) => removed.has(parent));
  const folders = [...removed].filter((path) => emptied.has(path) && !isInRemoved(path));
  const replaced = transferred.filter((path) => emptied.has(path));

  const transfer = (paths: string[]) =>
    createStep(
      paths.map((path) => `./${path}`),
      ["--ignore-missing-args", ...(keepsNewerFiles ? ["--update"] : [])],
    );
  return [
    // A site that is live gets its new files first, except where they take the place of folders.
    ...transfer(transferred.filter((path) => !emptied.has(path))),
    ...createDeletion([...removed].filter((path) => !emptied.has(path))),
    // Ticked folders go last, and only if they are empty by then. Files that nobody has ticked keep theirs.
    ...createDeletion(folders, ["--delete"], [...folders.map((path) => `R /${toPattern(path)}`), "R */", "P *"]),
    // Before 3.5, rsync would take a folder that was just emptied for a newer file.
    ...(keepsNewerFiles ? createFolderDeletion(replaced) : []),
    ...transfer(replaced),
  ];
}

/** The parents exist where they are looked for, and stay as they are on the other side. */
const keepParents = ["--existing", "--ignore-existing", "--omit-dir-times"];

function createDeletion(paths: string[], args: string[] = [], rules: string[] = []): TransferStep[] {
  const parents = findParents(paths);
  parents.delete(".");
  const names = paths.map((path) => `${missingFolder}/./${path}`);
  return createStep(names, ["--delete-missing-args", ...keepParents, ...args], rules, [...parents]);
}

/**
 * Deletes empty folders, but no file that somebody has put in their place since then. rsync only tells them apart when it goes
 * through the parents, which the slash at their end makes it do.
 */
function createFolderDeletion(paths: string[]): TransferStep[] {
  const parents = Array.from(findParents(paths), (path) => `${path}/`);
  const rules = [...paths.map((path) => `R /${toPattern(path)}/`), "P *"];
  return createStep([], [...keepParents, "--delete"], rules, parents).map((step) => ({ ...step, makesWay: true }));
}

function createStep(names: string[], args: string[], rules: string[] = [], parents?: string[]): TransferStep[] {
  if (names.length === 0 && !parents?.length) return [];
  // A listed folder brings only those of its files that are listed too.
  const allArgs = [...args, "--no-recursive", "--dirs", "--from0"];
  return [{ args: allArgs, fileList: encodeList(names), rules: encodeList(rules), ...(parents && { parents }) }];
}

/** Up to the public folder itself. */
function findParents(paths: string[]): Set<string> {
  const parents = new Set(paths.map((path) => posix.dirname(path)));
  for (const path of parents) parents.add(posix.dirname(path));
  return parents;
}

/** Each name ends with a zero, since it may hold line breaks. */
export const encodeList = (names: string[]) =>
  Buffer.concat(names.flatMap((name) => [encodeName(name), Buffer.from([0])]));

/** With a slash at its end, a folder would bring all that is in it. The public folder itself would bring everything. */
function cleanPath(file: string): string[] {
  const path = posix.normalize(file).replace(/\/+$/, "");
  return /^(\.{0,2}$|\.\.\/)/.test(path) ? [] : [path];
}

/** Backslashes count as themselves in a pattern without wildcards. */
export const toPattern = (path: string) => (/[*?[]/.test(path) ? path.replace(/[*?[\\]/g, String.raw`\$&`) : path);
