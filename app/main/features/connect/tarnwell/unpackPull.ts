import { mkdirSync, rmSync, symlinkSync } from "node:fs";
import { isAbsolute, posix } from "node:path";
import { flattenSymlinkTarget } from "../../../../node/flattenSymlinkTarget.ts";
import type { Logger } from "../../../../shared/logging.ts";
import { openTar, readBody, readTarName } from "../../../sites/importers/archives/readTar.ts";
import { resolveInside } from "../../../sites/importers/archives/resolveInside.ts";
import { UnpackFolder } from "../../../sites/importers/archives/UnpackFolder.ts";

/**
 * Unpacks an archive of chosen files into a new folder while it arrives. Links may lead to files of the site that are not
 * among them, but not out of it.
 */
export async function unpackPull(source: AsyncIterable<Uint8Array>, folder: string, logger: Logger): Promise<void> {
  mkdirSync(folder);
  const target = new UnpackFolder(folder, logger);
  const links: { name: string; linkname: string }[] = [];
  const archive = await openTar(source);
  for await (const entry of archive) {
    const name = readTarName(entry);
    const { type, mode = 0, mtime: modified, linkpath = "" } = entry;
    if (type === "Directory") target.addFolder(name, mode);
    else if (type === "SymbolicLink") links.push({ name, linkname: linkpath });
    else if (type === "Link") target.addCopy(name, linkpath);
    else if (type.endsWith("File")) await target.addFile(name, { mode, modified }, readBody(archive, entry));
  }
  target.finish();
  // Now no file can be written through one.
  for (const { name, linkname } of links) {
    const place = resolveInside(folder, name);
    resolveInside(folder, isAbsolute(linkname) ? linkname : posix.join(posix.dirname(name), linkname));
    mkdirSync(posix.dirname(place), { recursive: true });
    rmSync(place, { force: true });
    symlinkSync(flattenSymlinkTarget(folder, { type: "symlink", name, linkname }).linkname, place);
  }
}
