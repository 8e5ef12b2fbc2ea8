import type { FileResult } from "../../main/platform/addons/windowFileSystem.ts";
import { fileSystemExtras, windowNodeModules } from "../../shared/constants/windowNodeModules.ts";
import { type AnyFunction, shareModule } from "./shareModule.ts";

/** The content of a file. Like Node's `Buffer`, it knows how to become a text. */
class FileContent extends Uint8Array<ArrayBuffer> {
  override toString(encoding = "utf8"): string {
    const join = (toText: (byte: number) => string) => Array.from(this, toText).join("");
    if (encoding === "hex") return join((byte) => byte.toString(16).padStart(2, "0"));
    if (encoding === "latin1" || encoding === "binary") return join((byte) => String.fromCharCode(byte));
    if (encoding === "base64") return btoa(this.toString("latin1"));
    return new TextDecoder(encoding, { ignoreBOM: true }).decode(this);
  }
}

const { functions, values } = windowNodeModules.fs;

/** Node's `fs`, plus a few combined operations. Functions whose names end in `Sync` block the window. */
export const fileSystem = shareModule(
  "fileSystem",
  { values, functions: [...fileSystemExtras, ...functions, ...functions.map((name) => `${name}Sync`)] },
  (call) =>
    (...args) => {
      const callback = typeof args.at(-1) === "function" ? (args.pop() as AnyFunction) : undefined;
      const result = call(...args.map(describeBytes));
      if (!(result instanceof Promise)) return restore(result as FileResult);
      const restored = (result as Promise<FileResult>).then(restore);
      return callback ? void restored.then((value) => callback(null, value), callback) : restored;
    },
);

// Without a callback, they return promises.
fileSystem.promises = fileSystem;

function describeBytes(value: unknown): unknown {
  if (!ArrayBuffer.isView(value)) return value;
  return { type: "Buffer", data: [...new Uint8Array(value.buffer, value.byteOffset, value.byteLength)] };
}

function restore(result: FileResult): unknown {
  if ("base64" in result) return FileContent.from(atob(result.base64), (letter) => letter.charCodeAt(0));
  if ("status" in result) return addMethods(result.status);
  return "entries" in result ? result.entries.map(addMethods) : result.value;
}

/** Adds what JSON leaves out of the results of `stat` and `readdir`. */
function addMethods(status: { mode: number }): object {
  const isType = (type: number) => () => (status.mode & 0o170000) === type;
  const times = Object.entries(status).filter(([name]) => name.endsWith("timeMs"));
  return {
    ...status,
    ...Object.fromEntries(times.map(([name, timeMs]) => [name.replace("Ms", ""), new Date(timeMs)])),
    isDirectory: isType(0o040000),
    isFile: isType(0o100000),
    isSymbolicLink: isType(0o120000),
  };
}
