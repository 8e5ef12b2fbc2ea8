import { existsSync } from "node:fs";
import { rename, rm } from "node:fs/promises";
import { dirname } from "node:path";
import type { Site } from "../../../shared/models/Site.ts";
import type { DesktopShell } from "../../../shell/shell.ts";
import { copyDirectory } from "../../../node/files/copyDirectory.ts";
import { putInPlace, removeUnfinished } from "../../../node/files/putInPlace.ts";
import { findDataFolder } from "./findDataFolder.ts";

/**
 * A copy of a site's databases for the time in which they get other content, or another server takes them over: it may
 * change them so that the old one can't read them any more. To be made and put back while no server runs.
 */
export class OldDatabases {
  readonly copy: string;
  readonly #data: string;

  /** `name` tells the copies of different kinds of work apart. */
  constructor(site: Site, name = "old") {
    this.#data = findDataFolder(site);
    this.copy = `${this.#data}.${name}`;
  }

  /** From then on, a copy is one that `keep` has made. */
  async clearPlace(desktop: Pick<DesktopShell["desktop"], "trashItem">): Promise<void> {
    // After a rollback that was cut short, the copy is all there is.
    if (!existsSync(this.#data) && existsSync(this.copy)) await rename(this.copy, this.#data);
    // Nobody knows any more what it was for, so people may still need it.
    if (existsSync(this.copy)) await desktop.trashItem(this.copy);
  }

  async keep(): Promise<void> {
    if (!existsSync(this.#data)) return;
    await removeUnfinished(dirname(this.copy));
    await putInPlace(this.copy, (path) => copyDirectory(this.#data, path));
  }

  /** `discard` gets what the new server has made of them. May be called again when it was cut short. */
  async putBack(discard: (path: string) => Promise<unknown> = removeFolder): Promise<void> {
    const changedData = `${this.#data}.changed`;
    const discardChanged = async () => existsSync(changedData) && (await discard(changedData));
    if (existsSync(this.copy)) {
      // The application may end at any moment, so nothing is deleted before the copy is in its place.
      if (existsSync(this.#data)) {
        await discardChanged();
        await rename(this.#data, changedData);
      }
      await rename(this.copy, this.#data);
    }
    await discardChanged();
  }

  /** Also what is left of a copy that was cut short. */
  async remove(): Promise<void> {
    await removeUnfinished(dirname(this.copy));
    await removeFolder(this.copy);
  }
}

async function removeFolder(path: string): Promise<void> {
  await rm(path, { recursive: true, force: true, maxRetries: 5 });
}
