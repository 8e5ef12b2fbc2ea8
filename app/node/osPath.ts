const isWindows = (): boolean => process.platform === "win32";
const isNetworkPath = (path: string): boolean => path.startsWith("\\\\");

/** `C:\Users` becomes `/c/Users`, as POSIX programs on Windows write it. */
function toPOSIX(path: string): string {
  const slashed = path.replaceAll("\\", "/");
  if (!isWindows()) return slashed;
  const [first = "", ...rest] = slashed.replace(/^(.):/, "$1").split("/").filter(Boolean);
  const pieces = [first.length === 1 ? first.toLowerCase() : first, ...rest];
  return `${isNetworkPath(path) ? "/" : ""}/${pieces.join("/")}`;
}

/** The reverse of `toPOSIX`. */
function toWin32(path: string): string {
  const pieces = path.split(/[\\/]/).filter(Boolean);
  const drive = /^[a-z]$/i.test(pieces[0] ?? "") ? `${pieces.shift()!.toUpperCase()}:\\` : "";
  return (isNetworkPath(path) ? "\\\\" : "") + drive + pieces.join("\\");
}

function toNative(path: string): string {
  return isWindows() ? toWin32(path) : toPOSIX(path);
}

/** Makes a path end in exactly one separator of this system. */
function addOSTrailingSlash(path: string): string {
  return path.replace(/[\\/]+$/, "") + (isWindows() ? "\\" : "/");
}

function convertToCygwinPath(path: string): string {
  return path.replace(/^(\w):/, (_, drive: string) => `/cygdrive/${drive.toLowerCase()}`).replaceAll("\\", "/");
}

/** For `ssh` and `rsync`, which use Cygwin on Windows. `rsync` takes a slash at the end for a folder's content. */
function maybeConvertToCygwinPath(path: string, isDir: boolean): string {
  const converted = isWindows() ? convertToCygwinPath(path) : path;
  return isDir && !converted.endsWith("/") ? `${converted}/` : converted;
}

/** Converts paths to the forms that different systems use. */
export const osPath = {
  toPOSIX,
  toWin32,
  toNative,
  addOSTrailingSlash,
  convertToCygwinPath,
  maybeConvertToCygwinPath,
};
