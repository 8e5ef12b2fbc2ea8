import { realpath } from "node:fs/promises";
import { resolveInside } from "./resolveInside.ts";

/** Finds what an archive names, where it was unpacked. Links in the archive lead to no other place. */
export async function findUnpacked(folder: string, name: string): Promise<string> {
  const path = resolveInside(folder, name);
  return await realpath(path).catch((error: unknown) => {
    throw new Error(`The archive names a file that it doesn't have: ${JSON.stringify(name)}`, { cause: error });
  });
}
