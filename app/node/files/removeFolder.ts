import { chmod, readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { hasCode } from "../../shared/helpers/hasCode.ts";

const options = { recursive: true, force: true, maxRetries: 5 };

/** Deletes a folder of ours with all that people have put into it, also folders in which nobody may write. */
export async function removeFolder(path: string): Promise<void> {
  try {
    await rm(path, options);
  } catch (error) {
    if (!hasCode(error, "EACCES")) throw error;
    for (const entry of await readdir(path, { recursive: true, withFileTypes: true })) {
      if (entry.isDirectory()) await chmod(join(entry.parentPath, entry.name), 0o700);
    }
    await rm(path, options);
  }
}
