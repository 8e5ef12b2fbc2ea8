import type { TarReader } from "tar";
import { readBody, readTarName } from "./readTar.ts";
import type { UnpackFolder } from "./UnpackFolder.ts";

/** Fills the folder with what a tar archive holds, apart from links to names. `addLink` gets those. */
export async function unpackEntries(
  archive: TarReader,
  target: UnpackFolder,
  addLink: (name: string, text: string) => void,
): Promise<void> {
  for await (const entry of archive) {
    const name = readTarName(entry);
    const { type, mode = 0, mtime: modified, linkpath = "" } = entry;
    if (type === "Directory") target.addFolder(name, mode);
    else if (type === "SymbolicLink") addLink(name, linkpath);
    else if (type === "Link") target.addCopy(name, linkpath);
    // Anything else is a device or the like, which no site needs.
    else if (type.endsWith("File")) await target.addFile(name, { mode, modified }, readBody(archive, entry));
  }
}
