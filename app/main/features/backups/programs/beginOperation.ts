import { existsSync, readdirSync } from "node:fs";
import { mkdir, mkdtemp } from "node:fs/promises";
import { join } from "node:path";
import { getSafePath } from "../../../../shared/helpers/getSafePath.ts";
import { orvelLogger } from "../../../../node/orvelLogger.ts";
import { removeFolder } from "../../../../node/files/removeFolder.ts";
import { processContext } from "../../../../shared/processContext.ts";

interface Operation extends AsyncDisposable {
  /** For its secrets and what it downloads. Nobody else can look into it, and it goes when the operation ends. */
  folder: string;
}

const logger = orvelLogger.child({ thread: "main", class: "beginOperation" });

/** Not the system's folder for temporary files: that is often in memory, and others can write there. */
const findParent = () => join(getSafePath(processContext.shellPaths!.userDataPath), "backups", "operations");

export async function beginOperation(): Promise<Operation> {
  await mkdir(findParent(), { recursive: true });
  const folder = await mkdtemp(join(findParent(), "operation-"));
  const end = () =>
    removeFolder(folder).catch((error: unknown) =>
      logger.warn("The folder of an operation stays until the next start.", { error }),
    );
  return { folder, [Symbol.asyncDispose]: end };
}

/** Deletes what the end of an earlier run has left. That may take long, so operations of this run can begin meanwhile. */
export async function removeLeftOperations(): Promise<void> {
  const parent = findParent();
  const left = existsSync(parent) ? readdirSync(parent) : [];
  await Promise.all(left.map((name) => removeFolder(join(parent, name))));
}
