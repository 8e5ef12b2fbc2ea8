import { mkdir } from "node:fs/promises";
import { posix } from "node:path";
import type { Readable } from "node:stream";
import { finished } from "node:stream/promises";
import type { ReadEntry } from "tar";
import { flattenSymlinkTarget } from "../../../node/flattenSymlinkTarget.ts";

/**
 * Unpacks a tar archive, compressed or not, into a new folder. Fails at the first entry that is damaged or points
 * outside the folder, and leaves the files unpacked so far.
 */
export async function unpack(archive: Readable, folder: string): Promise<void> {
  const links: ReadEntry[] = [];
  const isWanted = (path: string, entry: ReadEntry) => {
    // macOS stores copies of file metadata under such names.
    if (posix.basename(path).startsWith("._")) return false;
    if (entry.type === "SymbolicLink") links.push(entry);
    return entry.type !== "SymbolicLink";
  };
  const options = { cwd: folder, strict: true, preserveOwner: false };
  // Load this only when needed, so that the application starts faster.
  const { create, extract } = await import("tar");
  await mkdir(folder);
  try {
    const input = archive.iterator({ destroyOnReturn: false });
    await extract({ ...options, input, filter: isWanted, onEntry: leavePackageFolder });
    // Create links last and one by one, since a link may point to an earlier one.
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
  // The file may continue after the end of the archive. Read it all, because callers may check its hash.
  await finished(archive.resume());
}

/** Archives made by a package manager have all their files in a folder named `package`. */
function leavePackageFolder(entry: ReadEntry): void {
  entry.path = entry.path.replace(/^package\//, "");
  if (entry.type === "Link") entry.linkpath = entry.linkpath?.replace(/^package\//, "");
}

function describe(error: unknown): string {
  const { message, entry, path = entry?.path } = error as Error & { path?: string; entry?: ReadEntry };
  return `The archive can't be unpacked${path ? `, because of "${path}"` : ""}: ${message.replace(/^TAR_\w+: /, "")}`;
}
