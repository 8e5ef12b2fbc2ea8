import { lstatSync, statSync } from "node:fs";
import { glob, mkdir, mkdtemp, readdir, rename, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";

const unfinishedPrefix = ".unfinished-";

/**
 * Lets `make` write a file or a folder beside its place and moves the result there once it is whole. A folder that is
 * there already keeps what the new one does not replace.
 */
export async function putInPlace(place: string, make: (path: string) => Promise<void>): Promise<void> {
  const parent = dirname(place);
  await mkdir(parent, { recursive: true });
  // One folder deeper, where nobody who lists the place takes it for the finished thing.
  const fixture = await mkdtemp(join(parent, unfinishedPrefix));
  try {
    const path = join(fixture, basename(place));
    await make(path);
    await moveInto(path, place);
  } finally {
    await rm(fixture, { recursive: true, force: true, maxRetries: 5 });
  }
}

/** For a folder in which nothing is being put now: takes away what the end of an earlier process has cut short. */
export async function removeUnfinished(folder: string): Promise<void> {
  for await (const name of glob(`${unfinishedPrefix}*`, { cwd: folder })) {
    await rm(join(folder, name), { recursive: true, force: true, maxRetries: 5 });
  }
}

async function moveInto(source: string, target: string): Promise<void> {
  if (lstatSync(source).isDirectory() && statSync(target, { throwIfNoEntry: false })?.isDirectory()) {
    for (const name of await readdir(source)) await moveInto(join(source, name), join(target, name));
  } else {
    await moveOnto(source, target);
  }
}

async function moveOnto(source: string, target: string): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      await rename(source, target);
      return;
    } catch (error) {
      // On Windows a virus scanner looks through new files for a moment.
      if (process.platform !== "win32" || attempt === 10) throw error;
      await delay(50 * attempt);
    }
  }
}
