import { lstatSync, mkdirSync, rmSync, symlinkSync } from "node:fs";
import { dirname, isAbsolute, posix } from "node:path";
import { flattenSymlinkTarget } from "../../../../node/flattenSymlinkTarget.ts";
import type { Logger } from "../../../../shared/logging.ts";
import { openTar } from "../../../sites/importers/archives/readTar.ts";
import { resolveInside } from "../../../sites/importers/archives/resolveInside.ts";
import { unpackEntries } from "../../../sites/importers/archives/unpackEntries.ts";
import { UnpackFolder } from "../../../sites/importers/archives/UnpackFolder.ts";

/**
 * Unpacks an archive of chosen files into a new folder while it arrives. Links may lead to files of the site that are not
 * among them, but not out of it.
 */
export async function unpackPull(source: AsyncIterable<Uint8Array>, folder: string, logger: Logger): Promise<void> {
  mkdirSync(folder);
  const target = new UnpackFolder(folder, logger);
  const links = new Map<string, string>();
  const archive = await openTar(source, { requiresEnd: true });
  await unpackEntries(archive, target, (name, text) => links.set(name, text));
  target.finish();
  // Now no file can be written through one. With the deepest ones first, no link can lie on the way to another either.
  for (const [name, text] of [...links].toSorted(([one], [other]) => countFolders(other) - countFolders(one))) {
    addLink(folder, name, text);
  }
}

function addLink(folder: string, name: string, text: string): void {
  const place = resolveInside(folder, name);
  const end = isAbsolute(text) ? text : posix.join(posix.dirname(name), text);
  resolveInside(folder, end);
  // The text itself may go up from the end of another link, and then it leads elsewhere than it says.
  const linkname = posix.relative(posix.dirname(name), end) || ".";
  mkdirSync(dirname(place), { recursive: true });
  // If the files in a linked folder have come too, it has become a folder of its own.
  if (lstatSync(place, { throwIfNoEntry: false })?.isDirectory()) return;
  rmSync(place, { force: true });
  symlinkSync(flattenSymlinkTarget(folder, { type: "symlink", name, linkname }).linkname, place);
}

const countFolders = (name: string) => name.split("/").length;
