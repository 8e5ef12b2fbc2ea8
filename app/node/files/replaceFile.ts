import { renameSync, rmSync, writeFileSync } from "node:fs";

interface Options {
  /** Of the new file, whatever the old one had. */
  mode?: number;
  /** Waits until the content has reached the disk. */
  flush?: boolean;
}

/** Writes beside the file and moves the result onto it, so that there is always one whole version of it. */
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
      // On Windows a virus scanner may hold either file for a moment.
      if (process.platform !== "win32" || attempt === 10) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 10 * attempt);
    }
  }
}
