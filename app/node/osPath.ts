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

/** The way back from `toPOSIX`. */
function toWin32(path: string): string {
  const pieces = path.split(/[\\/]/).filter(Boolean);
  const drive = /^[a-z]$/i.test(pieces[0] ?? "") ? `${pieces.shift()!.toUpperCase()}:\\` : "";
  return (isNetworkPath(path) ? "\\\\" : "") + drive + pieces.join("\\");
}

function toNative(path: string): string {
  return isWindows() ? toWin32(path) : toPOSIX(path);
}

/** Ends a path in exactly one separator of this system. */
function addOSTrailingSlash(path: string): string {
  return path.replace(/[\\/]+$/, "") + (isWindows() ? "\\" : "/");
}

function convertToCygwinPath(path: string): string {
  return path.replace(/^(\w):/, (_, drive: string) => `/cygdrive/${drive.toLowerCase()}`).replaceAll("\\", "/");
}

/** For the file transfer program, which is a Cygwin program on Windows and takes a slash at the end for "what is in". */
function maybeConvertToCygwinPath(path: string, isDir: boolean): string {
  const converted = isWindows() ? convertToCygwinPath(path) : path;
  return isDir && !converted.endsWith("/") ? `${converted}/` : converted;
}

/** Paths as the programs of other systems write them. */
export const osPath = {
  toPOSIX,
  toWin32,
  toNative,
  addOSTrailingSlash,
  convertToCygwinPath,
  maybeConvertToCygwinPath,
};
