/** What add-ons in windows can use of Node's modules. */
export const windowNodeModules = {
  fs: {
    values: ["constants"],
    /** Each is there twice: as a promise or with a callback, and with `Sync` at the end of its name. */
    functions: [
      "access",
      "appendFile",
      "chmod",
      "copyFile",
      "cp",
      "lstat",
      "mkdir",
      "mkdtemp",
      "readFile",
      "readdir",
      "readlink",
      "realpath",
      "rename",
      "rm",
      "rmdir",
      "stat",
      "symlink",
      "truncate",
      "unlink",
      "utimes",
      "writeFile",
    ],
  },
  os: {
    values: ["EOL"],
    functions: ["arch", "homedir", "hostname", "platform", "release", "tmpdir", "type"],
  },
  path: {
    values: ["delimiter", "sep"],
    functions: ["basename", "dirname", "extname", "isAbsolute", "join", "normalize", "parse", "relative", "resolve"],
  },
} as const;

/** Further functions of the add-ons' own `fileSystem`. Except for the first one, they return promises. */
export const fileSystemExtras = ["existsSync", "copy", "ensureDir", "move", "readJson", "remove", "writeJson"] as const;
