import { mkdir } from "node:fs/promises";
import { posix } from "node:path";
import type { Readable } from "node:stream";
import { finished } from "node:stream/promises";
import type { ReadEntry } from "tar";
import { flattenSymlinkTarget } from "../../../node/flattenSymlinkTarget.ts";

/**
 * Unpacks a tar archive, compressed or not, into a new folder. Fails at the first entry that is damaged or leads out
 * of the folder, and then leaves a part of the content there.
 */
export async function unpack(archive: Readable, folder: string): Promise<void> {
  const links: ReadEntry[] = [];
  const isWanted = (path: string, entry: ReadEntry) => {
    // Copies of files' metadata that macOS makes.
    if (posix.basename(path).startsWith("._")) return false;
    if (entry.type === "SymbolicLink") links.push(entry);
    return entry.type !== "SymbolicLink";
  };
  const options = { cwd: folder, strict: true, preserveOwner: false };
  // Not needed for the start of the application.
  const { create, extract } = await import("tar");
  await mkdir(folder);
  try {
    const input = archive.iterator({ destroyOnReturn: false });
    await extract({ ...options, input, filter: isWanted, onEntry: leavePackageFolder });
    // Links come last and one by one, since each may lead to an earlier one.
    if (links.length > 0) {
      const onEntry = (entry: ReadEntry) => {
        leavePackageFolder(entry);
        const header = { type: "symlink", name: entry.path, linkname: entry.linkpath };
        entry.linkpath = flattenSymlinkTarget(folder, header).linkname;
      };
      await extract({ ...options, input: create({}, links), jobs: 1, onEntry });
    }
  } catch (error) {
    throw new Error(describe(error), { cause: error });
  }
  // An archive may end before its file does, and whoever checks the file needs all of it.
  await finished(archive.resume());
}

/** Archives made by a package manager hold everything in one folder of this name. */
function leavePackageFolder(entry: ReadEntry): void {
  entry.path = entry.path.replace(/^package\//, "");
  if (entry.type === "Link") entry.linkpath = entry.linkpath?.replace(/^package\//, "");
}

function describe(error: unknown): string {
  const { message, entry, path = entry?.path } = error as Error & { path?: string; entry?: ReadEntry };
  return `The archive can't be unpacked${path ? `, because of "${path}"` : ""}: ${message.replace(/^TAR_\w+: /, "")}`;
}
