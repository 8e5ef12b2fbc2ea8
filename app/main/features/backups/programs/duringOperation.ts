import { mkdir, mkdtemp, rm } from "node:fs/promises";
import { join } from "node:path";
import { getSafePath } from "../../../../shared/helpers/getSafePath.ts";
import { processContext } from "../../../../shared/processContext.ts";

/** Not the system's folder for temporary files: that is often in memory, and others can write there. */
const findParent = () => join(getSafePath(processContext.shellPaths!.userDataPath), "backups", "operations");

/** Gives the task a folder for its secrets and for what it downloads. Nobody else can look into it, and it goes when the task ends. */
export async function duringOperation<Result>(task: (folder: string) => Promise<Result>): Promise<Result> {
  await mkdir(findParent(), { recursive: true });
  const folder = await mkdtemp(join(findParent(), "operation-"));
  return await task(folder).finally(() => remove(folder));
}

/** Deletes what the end of an earlier run has left. */
export async function removeLeftOperations(): Promise<void> {
  await remove(findParent());
}

const remove = (folder: string) => rm(folder, { recursive: true, force: true, maxRetries: 5 });
