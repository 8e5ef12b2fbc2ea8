import { chmod, rm } from "node:fs/promises";
import { hasCode } from "../../shared/helpers/hasCode.ts";
import { addName, type Path, readFolder } from "./readFolder.ts";

const options = { recursive: true, force: true, maxRetries: 5 };

/** Deletes a folder of ours with all that people have put into it, also folders in which nobody may write. */
export async function removeFolder(path: string): Promise<void> {
  try {
    await rm(path, options);
  } catch (error) {
    if (!hasCode(error, "EACCES")) throw error;
    await openFolders(path);
    await rm(path, options);
  }
}

async function openFolders(path: Path): Promise<void> {
  await chmod(path, 0o700);
  for (const entry of await readFolder(path)) {
    if (entry.isDirectory()) await openFolders(addName(path, entry.name));
  }
}
