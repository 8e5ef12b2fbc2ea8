import type { BlockingPageShell } from "../../shell/shell.ts";

/* The parts of Node's modules that add-ons can use in windows. Each call asks the main process and waits for the answer. */

type AnyFunction = (...args: unknown[]) => unknown;

interface FileStatus {
  mode: number;
}

const desktopShell = window.desktopShell as BlockingPageShell;

/** Add-ons call functions such as `path.join` often, and always get the same result for the same arguments. */
const path = mapCalls("path", (call) => {
  const results = new Map<string, unknown>();
  return (...args) => {
    const key = JSON.stringify(args);
    if (!results.has(key)) results.set(key, call(...args));
    return results.get(key);
  };
});

export const fileSystem = mapCalls(
  "fileSystem",
  (call) =>
    (...args) =>
      revive(call(...args)),
);

export const nodeModules: Readonly<Record<string, unknown>> = {
  fs: fileSystem,
  os: desktopShell.remote("os"),
  path,
};

/** Returns an object of the main process with another version of its functions. */
function mapCalls(name: string, map: (call: AnyFunction) => AnyFunction): object {
  const remote = desktopShell.remote<Record<string | symbol, unknown>>(name);
  const members = new Map<string | symbol, unknown>();
  return new Proxy(remote, {
    get(_target, member) {
      if (!members.has(member)) {
        const value = remote[member];
        members.set(member, typeof value === "function" ? map(value as AnyFunction) : value);
      }
      return members.get(member);
    },
  });
}

/** Restores what JSON can't hold: the bytes of a file, and the methods that tell what is at a path. */
function revive(value: unknown): unknown {
  if (typeof value !== "object" || value === null) return value;
  if ("type" in value && value.type === "Buffer" && "data" in value) return Uint8Array.from(value.data as number[]);
  if (!("mode" in value)) return value;
  const isType = (type: number) => () => ((value as FileStatus).mode & 0o170000) === type;
  return {
    ...value,
    isDirectory: isType(0o040000),
    isFile: isType(0o100000),
    isSymbolicLink: isType(0o120000),
  };
}
