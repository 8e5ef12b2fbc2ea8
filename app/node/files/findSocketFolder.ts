import { createHash } from "node:crypto";
import { lstatSync, mkdirSync, readlinkSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** Operating systems limit the paths of sockets to between 104 and 108 bytes. */
const longestPath = 103;

/**
 * Returns the folder, or a link to it if the paths of sockets in it would be too long. `longestName` is the length that they
 * may have within the folder.
 */
export function findSocketFolder(folder: string, longestName: number): string {
  if (process.platform === "win32" || Buffer.byteLength(folder) + 1 + longestName <= longestPath) return folder;
  const name = `orvel-${createHash("sha256").update(folder).digest("hex").slice(0, 12)}`;
  // The first one is this user's own, and nobody tidies it up while they are signed in.
  const links = [process.env.XDG_RUNTIME_DIR, tmpdir()].flatMap((place) => (place ? join(place, name) : []));
  return links.find((link) => openLink(link, folder)) ?? folder;
}

/** False if another user has taken the place, who could then lead the sockets elsewhere. */
function openLink(link: string, folder: string): boolean {
  try {
    if (!lstatSync(link, { throwIfNoEntry: false })) {
      mkdirSync(folder, { recursive: true });
      symlinkSync(folder, link);
    }
    return lstatSync(link).uid === process.getuid!() && readlinkSync(link) === folder;
  } catch {
    return false;
  }
}
