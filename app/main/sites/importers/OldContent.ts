import { existsSync } from "node:fs";
import { mkdtemp, rename, rmdir } from "node:fs/promises";
import { basename, join } from "node:path";

/** What people had where an import puts its files. It lies in a folder of its own until the import has succeeded. */
export class OldContent {
  /** Missing until there is something in it. */
  folder: string | undefined;
  readonly #trashItem: (path: string) => Promise<void>;
  readonly #onCreated: () => void;
  /** Where each file and folder is now, by its original path. */
  readonly #places = new Map<string, string>();

  /** `onCreated` is called when there is a folder, before anything moves into it. */
  constructor(trashItem: (path: string) => Promise<void>, onCreated: () => void) {
    this.#trashItem = trashItem;
    this.#onCreated = onCreated;
  }

  async setAside(siteFolder: string, paths: string[]): Promise<void> {
    const oldPaths = paths.filter((path) => existsSync(path));
    if (oldPaths.length === 0) return;
    this.folder = await mkdtemp(join(siteFolder, `${basename(siteFolder)} before the import `));
    this.#onCreated();
    for (const path of oldPaths) {
      const place = join(this.folder, basename(path));
      await rename(path, place);
      this.#places.set(path, place);
    }
  }

  /** What the import has put in its place goes to the trash. */
  async putBack(): Promise<void> {
    if (!this.folder) return;
    for (const [path, place] of this.#places) {
      if (existsSync(path)) await this.#trashItem(path);
      await rename(place, path);
    }
    await rmdir(this.folder);
  }

  async moveToTrash(): Promise<void> {
    if (this.folder) await this.#trashItem(this.folder);
  }
}
