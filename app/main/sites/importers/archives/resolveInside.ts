import { isAbsolute, join } from "node:path";

/** Finds the place of an entry in the folder of its archive. Throws if the name leads somewhere else. */
export function resolveInside(folder: string, name: string): string {
  const isWindows = process.platform === "win32";
  const segments = name.split(isWindows ? /[\\/]/ : "/");
  const isForeign = isAbsolute(name) || segments.includes("..") || name.includes("\0");
  // There, a colon can mean a drive or a hidden part of a file.
  if (isForeign || (isWindows && name.includes(":"))) {
    throw new Error(`The archive names a place outside its own folder: ${JSON.stringify(name)}`);
  }
  return join(folder, ...segments);
}
