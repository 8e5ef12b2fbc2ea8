import { existsSync, readdirSync } from "node:fs";
import { mkdir, mkdtemp } from "node:fs/promises";
import { join } from "node:path";
import { getSafePath } from "../../../../shared/helpers/getSafePath.ts";
import { removeFolder } from "../../../../node/files/removeFolder.ts";
import { processContext } from "../../../../shared/processContext.ts";

/** Not the system's folder for temporary files: that is often in memory, and others can write there. */
const findParent = () => join(getSafePath(processContext.shellPaths!.userDataPath), "backups", "operations");

/** Gives the task a folder for its secrets and for what it downloads. Nobody else can look into it, and it goes when the task ends. */
export async function duringOperation<Result>(task: (folder: string) => Promise<Result>): Promise<Result> {
  await mkdir(findParent(), { recursive: true });
  const folder = await mkdtemp(join(findParent(), "operation-"));
  return await task(folder).finally(() => removeFolder(folder));
}

/** Deletes what the end of an earlier run has left. That may take long, so operations of this run can begin meanwhile. */
export async function removeLeftOperations(): Promise<void> {
  const parent = findParent();
  const left = existsSync(parent) ? readdirSync(parent) : [];
  await Promise.all(left.map((name) => removeFolder(join(parent, name))));
}
