import fs from "node:fs";
import { hasCode } from "../../../shared/helpers/hasCode.ts";
import { dirname, join, matchesGlob } from "node:path";

// File functions for add-ons. The application itself doesn't use them.

const { promises } = fs;
/** Copies links unchanged. Otherwise, links inside a moved folder would point to its old place, which is gone. */
const asItIs = { recursive: true, verbatimSymlinks: true };

/** Node's `fs`, plus a few combined operations that return promises. */
export const fileSystem = Object.assign(Object.create(fs) as typeof fs, {
  copy: (source: string, target: string) => promises.cp(source, target, asItIs),
  remove: (path: string) => promises.rm(path, { recursive: true, force: true }),
  ensureDir: (path: string) => promises.mkdir(path, { recursive: true }),
  readJson: async (path: string): Promise<unknown> => JSON.parse(await promises.readFile(path, "utf8")),
  writeJson: (path: string, value: unknown) => promises.writeFile(path, JSON.stringify(value)),

  async move(source: string, target: string): Promise<void> {
    await promises.mkdir(dirname(target), { recursive: true });
    try {
      await promises.rename(source, target);
    } catch (error) {
      if (!isOnAnotherVolume(error)) throw error;
      await fileSystem.copy(source, target);
      await fileSystem.remove(source);
    }
  },
});

/** Synchronous operations. They create missing parent folders. */
export const fileSystemToolkit = {
  exists(path: string): "file" | "dir" | "other" | false {
    const status = fs.statSync(path, { throwIfNoEntry: false });
    if (!status) return false;
    return status.isFile() ? "file" : status.isDirectory() ? "dir" : "other";
  },

  /** Returns undefined if the file doesn't exist. */
  read(path: string, as: "utf8" | "json" = "utf8"): unknown {
    if (!fs.existsSync(path)) return undefined;
    const text = fs.readFileSync(path, "utf8");
    return as === "json" ? JSON.parse(text) : text;
  },

  /** Writes strings as they are and everything else as JSON. */
  write(path: string, content: unknown): void {
    fs.mkdirSync(dirname(path), { recursive: true });
    fs.writeFileSync(path, typeof content === "string" ? content : JSON.stringify(content, null, 2));
  },

  move(source: string, target: string): void {
    fs.mkdirSync(dirname(target), { recursive: true });
    try {
      fs.renameSync(source, target);
    } catch (error) {
      if (!isOnAnotherVolume(error)) throw error;
      fs.cpSync(source, target, asItIs);
      fileSystemToolkit.remove(source);
    }
  },

  remove(path: string): void {
    fs.rmSync(path, { recursive: true, force: true });
  },

  /** Returns the paths of all files in a folder and its subfolders whose names match a pattern such as `*.php`. */
  find(folder: string, { matching = "*" } = {}): string[] {
    return fs
      .readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile() && matchesGlob(entry.name, matching))
      .map((entry) => join(entry.parentPath, entry.name));
  },
};

function isOnAnotherVolume(error: unknown): boolean {
  return hasCode(error, "EXDEV");
}
