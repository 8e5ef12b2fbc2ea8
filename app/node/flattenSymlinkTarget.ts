import { lstatSync, realpathSync } from "node:fs";
import { dirname, join, relative, resolve } from "node:path";

interface EntryHeader {
  /** `symlink` for a symbolic link. */
  type?: string | null;
  /** The entry's path in the archive. */
  name: string;
  /** The target of a link. */
  linkname?: string | null;
}

/**
 * Makes a link in an archive point directly to the end of a chain of links, since not every program follows chains.
 * `dest` is where the archive is unpacked. The new target may be outside, so the caller still has to check it.
 */
export function flattenSymlinkTarget<Header extends EntryHeader>(dest: string, header: Header): Header {
  if (process.platform === "win32" || header.type !== "symlink" || !header.linkname) return header;
  const folder = dirname(join(dest, resolve("/", header.name)));
  const target = resolve(folder, header.linkname);
  try {
    if (lstatSync(target).isSymbolicLink()) {
      const pathInDest = relative(realpathSync(dest), realpathSync(target));
      header.linkname = relative(folder, join(dest, pathInDest));
    }
  } catch {
    // The target comes later in the archive, or doesn't exist.
  }
  return header;
}
