import { readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { isLinkInside } from "./UnpackFolder.ts";

/** Links that were good in the whole archive may lead elsewhere when only a part of it has moved. */
export async function removeForeignLinks(folder: string): Promise<void> {
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name);
    if (entry.isSymbolicLink() && !isLinkInside(folder, path)) await rm(path);
  }
}
