import { lstatSync, statSync } from "node:fs";
import { glob, mkdir, mkdtemp, open, rename, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { flushDisks } from "./flushDisks.ts";
import { addName, type Path, readFolder } from "./readFolder.ts";

const unfinishedPrefix = ".unfinished-";

/**
 * Lets `make` write a file or folder to a temporary path, and moves the result to `place` when it is complete. If
 * `place` is an existing folder, its other files stay there. Without `flush`, a power failure can leave empty files there.
 */
export async function putInPlace(
  place: string,
  make: (path: string) => Promise<void>,
  { flush = true }: { flush?: boolean } = {},
): Promise<void> {
  const parent = dirname(place);
  await mkdir(parent, { recursive: true });
  // Use a subfolder, so that code that lists the parent folder doesn't mistake the unfinished file for a finished one.
  const fixture = await mkdtemp(join(parent, unfinishedPrefix));
  try {
    const path = join(fixture, basename(place));
    await make(path);
    if (flush) await flushResult(path);
    await moveInto(path, place);
  } finally {
    await rm(fixture, { recursive: true, force: true, maxRetries: 5 });
  }
}

/** For a single file, nobody has to wait until the disk also has what others have written. */
async function flushResult(path: string): Promise<void> {
  if (!lstatSync(path).isFile()) return await flushDisks([dirname(path)]);
  // Only Windows wants the right to write for this, which a file may not give.
  await using file = await open(path, process.platform === "win32" ? "r+" : "r");
  await file.sync();
}

/** Deletes unfinished files of an earlier process. Don't call this while `putInPlace` writes to the folder. */
export async function removeUnfinished(folder: string): Promise<void> {
  for await (const name of glob(`${unfinishedPrefix}*`, { cwd: folder })) {
    await rm(join(folder, name), { recursive: true, force: true, maxRetries: 5 });
  }
}

async function moveInto(source: Path, target: Path): Promise<void> {
  if (lstatSync(source).isDirectory() && statSync(target, { throwIfNoEntry: false })?.isDirectory()) {
    for (const { name } of await readFolder(source)) await moveInto(addName(source, name), addName(target, name));
  } else {
    await moveOnto(source, target);
  }
}

/** Renames a file or folder. The target may be a file, which is then replaced. */
export async function moveOnto(source: Path, target: Path): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      await rename(source, target);
      return;
    } catch (error) {
      // On Windows, virus scanners lock new files for a moment, so try again.
      if (process.platform !== "win32" || attempt === 10) throw error;
      await delay(50 * attempt);
    }
  }
}
