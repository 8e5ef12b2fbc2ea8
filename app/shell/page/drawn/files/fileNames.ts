const isWindowsPath = (path: string) => /^([a-z]:|\\\\)/i.test(path);
const isAbsolute = (path: string) => /^[/~]/.test(path) || isWindowsPath(path);

/** Without extensions, and for `*`, every name matches. */
export function matchesExtensions(name: string, extensions: readonly string[] = []): boolean {
  return extensions.length === 0 || extensions.some((extension) => extension === "*" || endsWith(name, extension));
}

function endsWith(name: string, extension: string): boolean {
  return name.toLowerCase().endsWith(`.${extension.toLowerCase()}`);
}

export function splitPath(path: string): { folder: string; name: string } {
  const end = Math.max(path.lastIndexOf("/"), isWindowsPath(path) ? path.lastIndexOf("\\") : -1);
  const name = path.slice(end + 1);
  const folder = path.slice(0, Math.max(end, 0));
  // A root keeps its separator: the folder of `/file` is `/`, not the empty path.
  return { folder: end >= 0 && /^([a-z]:)?$/i.test(folder) ? path.slice(0, end + 1) : folder, name };
}

/** `typed` may be a name or path within the folder, or an absolute path. */
export function joinPath(folder: string, typed: string): string {
  if (isAbsolute(typed)) return typed;
  const separator = isWindowsPath(folder) ? "\\" : "/";
  return folder.endsWith(separator) ? folder + typed : folder + separator + typed;
}

/** Returns the length of the name without its extension. `tar.gz` is one extension if `extensions` lists it. */
export function stemLength(name: string, extensions: readonly string[] = []): number {
  const extension = extensions.find((candidate) => endsWith(name, candidate));
  const dot = name.lastIndexOf(".");
  if (extension) return name.length - extension.length - 1;
  return dot > 0 ? dot : name.length;
}

export function withExtension(name: string, extensions: readonly string[] = []): string {
  return matchesExtensions(name, extensions) ? name : `${name}.${extensions[0]}`;
}

/** Whether both names mean the same file on this system. */
export const isSameName = /^(Mac|Win)/.test(navigator.platform)
  ? (a: string, b: string) => a.toLowerCase() === b.toLowerCase()
  : (a: string, b: string) => a === b;

/** Returns why a file or folder can't have this name, or an empty text if it can. */
export function findNameProblem(name: string, folder: string): string {
  if (name === "." || name === "..") return "This name is reserved.";
  const sign = (isWindowsPath(folder) ? /[\\/:*?"<>|]/ : /\//).exec(name)?.[0];
  return sign ? `A name can’t contain “${sign}”.` : "";
}
