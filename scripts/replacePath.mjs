// Puts files and folders into the project, whatever an earlier set-up has left in their places: it may have been
// interrupted, or have run on another Node or before an upgrade. Copies files itself, because versions of `cpSync`
// differ in what they do about links, and refuse to replace what others have left.
import {
  chmodSync,
  copyFileSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { projectPath } from "./servicePackages.mjs";

const unfinishedPath = join(projectPath, "build", "unfinished");

/** Lets `write` write to another path, and replaces what is at `path` once that is complete. */
export function replacePath(path, write) {
  makeFolder(dirname(unfinishedPath));
  remove(unfinishedPath);
  write(unfinishedPath);
  makeFolder(dirname(path));
  remove(path);
  renameSync(unfinishedPath, path);
}

/** Copies a file or folder, unless the copy is complete and up to date. Without a source, an earlier copy stays. */
export function keepCopy(source, path) {
  const files = listFiles(source, statSync);
  if (files.length === 0 || JSON.stringify(files) === JSON.stringify(listFiles(path, lstatSync))) return;
  replacePath(path, (newPath) => copy(source, newPath));
}

/** Does the same for everything in a folder. Its copy may contain more. */
export function keepCopies(source, path) {
  for (const name of readdirSync(source)) keepCopy(join(source, name), join(path, name));
}

/** Copies a file or folder with the times of its files. Links become what they lead to. */
export function copy(source, path) {
  for (const { place, changedMs } of listFiles(source, statSync)) {
    const copyPath = join(path, place);
    mkdirSync(dirname(copyPath), { recursive: true });
    copyFileSync(join(source, place), copyPath);
    utimesSync(copyPath, changedMs / 1000, changedMs / 1000);
  }
}

/** Also removes folders that are read-only. */
export function remove(path) {
  allowRemoval(path);
  rmSync(path, { recursive: true, force: true });
}

/** Lists the files below a path, or the file itself, with what tells them from other versions. */
function listFiles(path, readStatus, place = "") {
  if (!existsSync(path)) return [];
  const status = readStatus(path);
  if (!status.isDirectory()) return [{ place, size: status.size, changedMs: Math.round(status.mtimeMs) }];
  return readdirSync(path)
    .sort()
    .flatMap((name) => listFiles(join(path, name), readStatus, join(place, name)));
}

function makeFolder(path) {
  if (existsSync(path) && statSync(path).isDirectory()) return allowChanges(path);
  makeFolder(dirname(path));
  remove(path);
  mkdirSync(path);
}

function allowRemoval(path) {
  if (!existsSync(path) || !lstatSync(path).isDirectory()) return;
  allowChanges(path);
  for (const name of readdirSync(path)) allowRemoval(join(path, name));
}

function allowChanges(folder) {
  const { mode } = statSync(folder);
  if ((mode & 0o700) !== 0o700) chmodSync(folder, mode | 0o700);
}
