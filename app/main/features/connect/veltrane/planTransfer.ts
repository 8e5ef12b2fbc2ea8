import { posix } from "node:path";
import type { ConnectArgs } from "../../../../shared/types/ConnectArgs.ts";
import { encodeName } from "./rsyncOutput.ts";

/** One run of rsync. */
export interface TransferStep {
  args: string[];
  /** What `--files-from` names. Without it, the step is about everything. */
  fileList?: Buffer;
  /** Further rules about files. On Windows, a command line has no room for many. */
  rules?: Buffer;
  /** Whether it deletes the listed files. For rsync, they have to be missing on the side that sends. */
  isDeletion?: boolean;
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
  const emptied = new Set([...removed].map((path) => posix.dirname(path)));
  for (const path of emptied) emptied.add(posix.dirname(path));
  const folders = [...removed].filter((path) => emptied.has(path) && !removed.has(posix.dirname(path)));

  const transfer = (paths: string[], args: string[] = []) => createStep(paths, ["--ignore-missing-args", ...args]);
  const deletions = [
    ...createStep(
      [...removed].filter((path) => !emptied.has(path)),
      ["--delete-missing-args"],
    ),
    // Ticked folders go last, and only if they are empty by then. Files that nobody has ticked keep theirs.
    ...createStep(
      folders,
      ["--delete-missing-args", "--delete"],
      [...folders.map((path) => `R /${toPattern(path)}`), "R */", "P *"],
    ),
  ].map((step) => ({ ...step, isDeletion: true }));
  return [
    // A site that is live gets its new files first, except where they take the place of folders.
    ...transfer(
      transferred.filter((path) => !emptied.has(path)),
      keepsNewerFiles ? ["--update"] : [],
    ),
    ...deletions,
    // Before 3.5, rsync would take a folder that was just emptied for a newer file.
    ...transfer(transferred.filter((path) => emptied.has(path))),
  ];
}

function createStep(paths: string[], args: string[], rules: string[] = []): TransferStep[] {
  if (paths.length === 0) return [];
  const fileList = encodeList(paths.map((path) => `./${path}`));
  // A listed folder brings only those of its files that are listed too.
  return [{ args: [...args, "--no-recursive", "--dirs", "--from0"], fileList, rules: encodeList(rules) }];
}

/** Each name ends with a zero, since it may hold line breaks. */
const encodeList = (names: string[]) => Buffer.concat(names.flatMap((name) => [encodeName(name), Buffer.from([0])]));

/** With a slash at its end, a folder would bring all that is in it. The public folder itself would bring everything. */
function cleanPath(file: string): string[] {
  const path = posix.normalize(file).replace(/\/+$/, "");
  return /^(\.{0,2}$|\.\.\/)/.test(path) ? [] : [path];
}

/** Backslashes count as themselves in a pattern without wildcards. */
export const toPattern = (path: string) => (/[*?[]/.test(path) ? path.replace(/[*?[\\]/g, String.raw`\$&`) : path);
