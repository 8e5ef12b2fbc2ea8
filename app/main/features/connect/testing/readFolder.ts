import { lstatSync, readdirSync, readFileSync, readlinkSync } from "node:fs";
import { join } from "node:path";

/** Gives the content of each file below a folder. That of a folder is "folder", and that of a link "-> " and its target. */
export function readFolder(folder: string): Record<string, string> {
  const contents: Record<string, string> = {};
  for (const name of readdirSync(folder, { recursive: true, encoding: "utf8" }).toSorted()) {
    const path = join(folder, name);
    const found = lstatSync(path);
    if (found.isSymbolicLink()) contents[name] = `-> ${readlinkSync(path)}`;
    else contents[name] = found.isDirectory() ? "folder" : readFileSync(path, "utf8");
  }
  return contents;
}
