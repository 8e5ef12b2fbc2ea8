import { renameSync, rmSync, writeFileSync } from "node:fs";

interface Options {
  /** The permissions of the new file, whatever the old one had. */
  mode?: number;
  /** Waits until the content has reached the disk. */
  flush?: boolean;
}

/** Writes a temporary file next to the old one and then renames it, so that there is always one complete version. */
export function replaceFile(path: string, content: string | Uint8Array, { mode, flush }: Options = {}): void {
  const temporaryPath = `${path}.${process.pid}.tmp`;
  try {
    rmSync(temporaryPath, { force: true });
    writeFileSync(temporaryPath, content, { flag: "wx", mode, flush });
    moveOnto(temporaryPath, path);
  } catch (error) {
    rmSync(temporaryPath, { force: true });
    throw error;
  }
}

function moveOnto(source: string, target: string): void {
  for (let attempt = 1; ; attempt++) {
    try {
      renameSync(source, target);
      return;
    } catch (error) {
      // On Windows, virus scanners may lock either file for a moment, so try again.
      if (process.platform !== "win32" || attempt === 10) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 10 * attempt);
    }
  }
}
