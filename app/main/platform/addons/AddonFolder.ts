import { lstatSync, mkdirSync, readdirSync, renameSync, rmSync } from "node:fs";
import { mkdir, mkdtemp, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { flushDisks } from "../../../node/files/flushDisks.ts";
import { moveOnto } from "../../../node/files/putInPlace.ts";
import { getSafePath } from "../../../shared/helpers/getSafePath.ts";
import { processContext } from "../../../shared/processContext.ts";

/** Add-ons in folders whose names start with a dot are not loaded. */
const workplacePrefix = ".installing-";
const previousFolder = "previous";

/** The folder with the add-ons that the user has installed. Each add-on is a direct child of it. */
export class AddonFolder {
  get path(): string {
    return join(getSafePath(processContext.shellPaths!.userDataPath), "addons");
  }

  /** Where an add-on with this package name belongs. Throws if this is not the name of a package. */
  getPlace(packageName: string): string {
    if (!/^(@[\w~-][\w.~-]*\/)?[\w~-][\w.~-]*$/.test(packageName)) {
      throw new Error(`"${packageName}" can't be the name of an add-on.`);
    }
    return join(this.path, packageName.replace("/", "-"));
  }

  /** Whether this is the folder of an installed add-on, and not one that came with the application. */
  holds(addonDir: string): boolean {
    return dirname(addonDir) === this.path && !basename(addonDir).startsWith(".");
  }

  /** Lets the task work in a new folder on the same volume as the add-ons. Removes it afterwards. */
  async withWorkplace<Result>(task: (workplace: string) => Promise<Result>): Promise<Result> {
    await mkdir(this.path, { recursive: true });
    const workplace = await mkdtemp(join(this.path, workplacePrefix));
    try {
      return await task(workplace);
    } finally {
      this.#putBackPrevious(workplace);
      await rm(workplace, { recursive: true, force: true, maxRetries: 5 });
    }
  }

  /** Moves an add-on from the workplace to its place. If that fails, the previous version returns. */
  async put(workplace: string, source: string, place: string): Promise<void> {
    // Otherwise, a power failure could leave empty files in place of the previous version.
    await flushDisks([workplace]);
    const previous = join(workplace, previousFolder, basename(place));
    if (lstatSync(place, { throwIfNoEntry: false })) {
      await mkdir(dirname(previous));
      await moveOnto(place, previous);
    }
    await moveOnto(source, place);
  }

  /** If the application was killed while it replaced an add-on, puts the previous version back. */
  repair(): void {
    mkdirSync(this.path, { recursive: true });
    for (const name of readdirSync(this.path)) {
      if (!name.startsWith(workplacePrefix)) continue;
      const workplace = join(this.path, name);
      this.#putBackPrevious(workplace);
      rmSync(workplace, { recursive: true, force: true, maxRetries: 5 });
    }
  }

  /** Unless a new version has taken its place. If this throws, the workplace must stay, since the add-on is in it. */
  #putBackPrevious(workplace: string): void {
    const previous = join(workplace, previousFolder);
    const replaced = lstatSync(previous, { throwIfNoEntry: false }) ? readdirSync(previous) : [];
    for (const folder of replaced) {
      const place = join(this.path, folder);
      if (!lstatSync(place, { throwIfNoEntry: false })) renameSync(join(previous, folder), place);
    }
  }
}
