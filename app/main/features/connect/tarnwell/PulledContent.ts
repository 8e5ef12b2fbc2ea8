import { lstatSync } from "node:fs";
import { lstat, mkdir, realpath, rm, rmdir } from "node:fs/promises";
import { dirname, join, sep } from "node:path";
import { copyDirectory } from "../../../../node/files/copyDirectory.ts";
import { moveOnto } from "../../../../node/files/putInPlace.ts";
import { hasCode } from "../../../../shared/helpers/hasCode.ts";
import type { SyncInstructions } from "../../../../shared/types/ConnectManifest.ts";
import { resolveInside } from "../../../sites/importers/archives/resolveInside.ts";
import { holds } from "../../../sites/registry/siteFolders.ts";
import { manifestExcludedFiles } from "../manifests/manifestExcludedFiles.ts";
import { manifestProtectedPatterns } from "../manifests/manifestProtectedPathsConfig.ts";

/** What a pull has brought into a folder of its own, and what it changes in the site's public folder. */
export class PulledContent {
  readonly #source: string;
  readonly #target: string;
  readonly #instructions: SyncInstructions;
  /** Folders of the site on whose way there is no link any more. */
  readonly #ownFolders = new Set<string>();

  /** Throws if the instructions name a place outside the public folder. */
  constructor(source: string, publicFolder: string, instructions: SyncInstructions) {
    this.#source = source;
    this.#target = publicFolder;
    this.#instructions = instructions;
    for (const path of Object.values(instructions).flat()) resolveInside(publicFolder, path);
  }

  /** Throws if nothing has come of all that was asked for. Some files may have gone since they were listed. */
  requireContent(): void {
    const { add, ln } = this.#instructions;
    const hasCome = (path: string) => lstatSync(join(this.#source, path), { throwIfNoEntry: false });
    if (add.length + ln.length > 0 && ![...add, ...ln].some(hasCome)) throw new Error("Tarnwell has sent no files.");
  }

  /** Call this in a change of the site, which puts everything back after a failure. */
  async bringIn(): Promise<void> {
    const { add, ln, mkdir: folders, rm: removed } = this.#instructions;
    await this.#remove(removed);
    for (const path of folders) await mkdir(await this.#open(path), { recursive: true });
    for (const path of [...add, ...ln]) await this.#place(path);
  }

  /** Only what is listed: a folder stays while it holds anything else, such as a repository. */
  async #remove(paths: string[]): Promise<void> {
    const folders: string[] = [];
    for (const path of paths) {
      if (manifestExcludedFiles.covers(path) || manifestProtectedPatterns.hasMatch(path)) continue;
      const place = await this.#open(path);
      const found = await findItem(place);
      if (found?.isDirectory()) folders.push(place);
      else if (found) await rm(place);
    }
    // Those that lie in others come after them in the list.
    for (const folder of folders.toReversed()) {
      await rmdir(folder).catch((error: unknown) => {
        if (!hasCode(error, "ENOTEMPTY", "EEXIST")) throw error;
      });
    }
  }

  async #place(path: string): Promise<void> {
    const source = join(this.#source, path);
    const found = await findItem(source);
    if (!found) return;
    const place = await this.#open(path);
    await mkdir(dirname(place), { recursive: true });
    if (!found.isDirectory()) return await moveOnto(source, place);
    if ((await findItem(place))?.isFile()) await rm(place);
    await mkdir(place, { recursive: true });
  }

  async #open(path: string): Promise<string> {
    const place = resolveInside(this.#target, path);
    await this.#leaveLinks(dirname(place));
    return place;
  }

  /**
   * People link folders to where they work on them. There nothing would put back what a pull changes, so the site gets a
   * folder of its own with the same content.
   */
  async #leaveLinks(folder: string): Promise<void> {
    if (!folder.startsWith(this.#target + sep) || this.#ownFolders.has(folder)) return;
    await this.#leaveLinks(dirname(folder));
    this.#ownFolders.add(folder);
    if (!(await findItem(folder))?.isSymbolicLink()) return;
    const linked = await realpath(folder).catch(() => undefined);
    await rm(folder);
    // A folder can't hold a copy of itself.
    if (linked && !holds(linked, folder)) await copyDirectory(linked, folder);
  }
}

const findItem = (path: string) =>
  lstat(path).catch((error: unknown) => {
    if (!hasCode(error, "ENOENT", "ENOTDIR")) throw error;
    return undefined;
  });
