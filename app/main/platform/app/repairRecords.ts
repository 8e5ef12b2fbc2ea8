import { existsSync, readdirSync, readFileSync, renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { processContext } from "../../../shared/processContext.ts";

/**
 * Renames records that are not valid JSON, so that the application can start without them. Returns the new paths;
 * nothing overwrites these files later. Also deletes temporary files that killed processes have left behind, so no
 * other process of the application may be writing records at this time.
 */
export function setAsideDamagedRecords(): string[] {
  const kept: string[] = [];
  for (const path of recordFiles(processContext.shellPaths!.userDataPath)) {
    if (/\.json\.\d+\.tmp$/.test(path)) rmSync(path, { force: true });
    else if (path.endsWith(".json") && isDamaged(path)) kept.push(setAside(path));
  }
  return kept;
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
  let number = 1;
  while (existsSync(`${path}.damaged-${number}`)) number++;
  const keptPath = `${path}.damaged-${number}`;
  renameSync(path, keptPath);
  return keptPath;
}
