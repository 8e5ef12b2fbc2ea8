import { copyFileSync, existsSync, readdirSync, readFileSync, realpathSync, renameSync, rmSync } from "node:fs";
import { basename, join } from "node:path";
import { processContext } from "../../../shared/processContext.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { getEarlierVersion } from "./replaceRecord.ts";

/**
 * Renames records that are not valid JSON, so that the application can start without them, unless an earlier version
 * can take their place. Returns the new paths; nothing overwrites these files later. Also deletes temporary files that
 * killed processes have left behind, so no other process of the application may be writing records at this time.
 */
export function setAsideDamagedRecords(): string[] {
  const files = recordFiles(processContext.shellPaths!.userDataPath);
  const damaged = files.filter((path) => path.endsWith(".json") && isDamaged(path));
  const keptPaths = damaged.flatMap((path) => repairRecord(path) ?? []);
  for (const path of files) if (/\.json\.(\d+\.tmp|earlier)$/.test(path)) rmSync(path, { force: true });
  return keptPaths;
}

/** Of a damaged record. Returns its new path, or nothing if an earlier version has taken its place. */
export function repairRecord(path: string): string | undefined {
  return restoreEarlierVersion(path) ? undefined : setAside(path);
}

/** After a power failure, the earlier version of an important record may be the last whole one. */
function restoreEarlierVersion(path: string): boolean {
  const realPath = realpathSync(path);
  const earlier = getEarlierVersion(realPath);
  if (!existsSync(earlier) || isDamaged(earlier)) return false;
  keepDamagedRecord(path);
  renameSync(earlier, realPath);
  return true;
}

/** Call this before something takes the record's place. Nothing overwrites the copy later. */
export function keepDamagedRecord(path: string): void {
  const keptPath = findKeptPath(path);
  copyFileSync(path, keptPath);
  orvelLogger.warn("A record that can't be read is replaced. Its old content is kept.", { file: basename(keptPath) });
}

/** Lists the files in the folder and in its `@scope` subfolders, where add-ons keep their records. */
function recordFiles(folder: string): string[] {
  if (!existsSync(folder)) return [];
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = join(folder, entry.name);
    if (!entry.isDirectory()) return path;
    return entry.name.startsWith("@") ? recordFiles(path) : [];
  });
}

function isDamaged(path: string): boolean {
  try {
    JSON.parse(readFileSync(path, "utf8"));
    return false;
  } catch (error) {
    return error instanceof SyntaxError;
  }
}

function setAside(path: string): string {
  const keptPath = findKeptPath(path);
  renameSync(path, keptPath);
  return keptPath;
}

function findKeptPath(path: string): string {
  let number = 1;
  while (existsSync(`${path}.damaged-${number}`)) number++;
  return `${path}.damaged-${number}`;
}
