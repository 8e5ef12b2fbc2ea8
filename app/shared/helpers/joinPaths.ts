/** Joins a folder and the names below it with the system's separator, and resolves "." and "..". */
export function joinPaths(folder: string, ...names: string[]): string {
  const isWindows = globalThis.process?.platform === "win32";
  const separator = isWindows ? "\\" : "/";
  const [root] = folder.match(isWindows ? /^(?:[\\/]{2}|[a-z]:[\\/]?|[\\/])?/i : /^\/?/)!;
  const path = [folder.slice(root.length), ...names].join(separator);
  const segments: string[] = [];
  for (const segment of path.split(isWindows ? /[\\/]/ : "/")) {
    if (segment === "..") segments.pop();
    else if (segment && segment !== ".") segments.push(segment);
  }
  return root.replaceAll("/", separator) + segments.join(separator);
}
