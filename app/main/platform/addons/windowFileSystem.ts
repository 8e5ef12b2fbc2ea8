import { constants, Dirent, promises, Stats } from "node:fs";
import { fileSystemExtras, windowNodeModules } from "../../../shared/constants/windowNodeModules.ts";
import { fileSystem } from "./fileSystem.ts";

type AnyFunction = (...args: unknown[]) => unknown;

/** A result in a form that JSON can hold. Dates are missing, but can be computed. */
export type FileResult =
  | { value: unknown }
  | { base64: string }
  | { status: { mode: number } }
  | { entries: { name: string; mode: number }[] };

/** The `fileSystem` of windows. Its functions return a `FileResult`, or a promise of one. */
export const windowFileSystem: Readonly<Record<string, unknown>> = {
  constants,
  ...Object.fromEntries([
    ...fileSystemExtras.map((name) => [name, forWindows(fileSystem[name] as AnyFunction)]),
    ...windowNodeModules.fs.functions.flatMap((name) => [
      [name, forWindows(promises[name] as AnyFunction)],
      [`${name}Sync`, forWindows(fileSystem[`${name}Sync`] as AnyFunction)],
    ]),
  ]),
};

function forWindows(call: AnyFunction): AnyFunction {
  return (...args) => {
    const result = call(...args.map(restoreBuffer));
    return result instanceof Promise ? result.then(describe) : describe(result);
  };
}

function restoreBuffer(value: unknown): unknown {
  const isBuffer = typeof value === "object" && value !== null && "type" in value && value.type === "Buffer";
  return isBuffer ? Buffer.from((value as unknown as { data: number[] }).data) : value;
}

function describe(result: unknown): FileResult {
  if (Buffer.isBuffer(result)) return { base64: result.toString("base64") };
  if (result instanceof Stats) return { status: result };
  if (Array.isArray(result) && result[0] instanceof Dirent) {
    const entries = result as Dirent[];
    return {
      entries: entries.map((entry) => ({ name: entry.name, parentPath: entry.parentPath, mode: getMode(entry) })),
    };
  }
  return { value: result };
}

/** The part of a file's mode that says what it is. */
function getMode(entry: Dirent): number {
  if (entry.isDirectory()) return constants.S_IFDIR;
  if (entry.isSymbolicLink()) return constants.S_IFLNK;
  return entry.isFile() ? constants.S_IFREG : 0;
}
