import {
  existsSync,
  lstatSync,
  mkdirSync,
  realpathSync,
  renameSync,
  rmdirSync,
  type Stats,
  statSync,
  unlinkSync,
} from "node:fs";
import { cp, rm } from "node:fs/promises";
import { dirname, join, relative, sep } from "node:path";
import { copyDirectory } from "../../../../node/files/copyDirectory.ts";
import { moveOnto } from "../../../../node/files/putInPlace.ts";
import { pauseOften } from "../../../../node/pauseOften.ts";
import { hasCode } from "../../../../shared/helpers/hasCode.ts";
import type { SyncInstructions } from "../../../../shared/types/ConnectManifest.ts";
import { resolveInside } from "../../../sites/importers/archives/resolveInside.ts";
import { holds } from "../../../sites/registry/siteFolders.ts";
import { listFolders } from "../manifests/listFolders.ts";
import { manifestExcludedFiles } from "../manifests/manifestExcludedFiles.ts";
import { manifestProtectedPatterns } from "../manifests/manifestProtectedPathsConfig.ts";

/** What a pull has brought into a folder of its own, and what it changes in the site's public folder. */
export class PulledContent {
  readonly #source: string;
  readonly #target: string;
  readonly #instructions: SyncInstructions;
  readonly #keepsNewer: boolean;
  /** Folders of the site on whose way there is no link any more. */
  readonly #ownFolders = new Set<string>();

  /**
   * Throws if the instructions name a place outside the public folder. With `keepsNewer`, files stay that people have
   * edited since they were listed.
   */
  constructor(source: string, publicFolder: string, instructions: SyncInstructions, keepsNewer: boolean) {
    this.#source = source;
    this.#target = publicFolder;
    this.#instructions = instructions;
    this.#keepsNewer = keepsNewer;
    for (const path of Object.values(instructions).flat()) resolveInside(publicFolder, path);
  }

  /** Throws if nothing has come of all that was asked for. Some files may have gone since they were listed. */
  requireContent(): void {
    const { add, ln } = this.#instructions;
    const hasCome = (path: string) => findItem(join(this.#source, path));
    if (add.length + ln.length > 0 && ![...add, ...ln].some(hasCome)) throw new Error("Tarnwell has sent no files.");
  }

  /** Call this in a change of the site, which puts everything back after a failure. */
  async bringIn(): Promise<void> {
    const { add, ln, mkdir: folders, rm: removed } = this.#instructions;
    await this.#remove(removed);
    for (const path of folders) this.#makeFolder(await this.#open(path));
    for (const path of [...add, ...ln]) await this.#place(path);
  }

  /** Only what is listed: a folder stays while it holds anything else, such as a repository. */
  async #remove(paths: string[]): Promise<void> {
    const folders: string[] = [];
    for (const path of paths) {
      if (manifestExcludedFiles.covers(path) || manifestProtectedPatterns.hasMatch(path)) continue;
      const place = await this.#open(path);
      const found = findItem(place);
      if (found?.isDirectory()) folders.push(place);
      else if (found) unlinkSync(place);
    }
    // The list names outer folders first, but they can only go after those in them.
    for (const folder of folders.toReversed()) {
      try {
        rmdirSync(folder);
      } catch (error) {
        if (!hasCode(error, "ENOTEMPTY", "EEXIST")) throw error;
      }
    }
  }

  async #place(path: string): Promise<void> {
    const source = join(this.#source, path);
    const found = findItem(source);
    if (!found) return;
    const place = await this.#open(path);
    if (found.isDirectory()) {
      this.#makeFolder(place);
      return;
    }
    // The list has the times of what links lead to.
    if (this.#keepsNewer && existsSync(place) && toSeconds(statSync(place)) > toSeconds(found)) return;
    // Somebody has made it since the files were listed.
    if (findItem(place)?.isDirectory()) return;
    try {
      renameSync(source, place);
    } catch {
      // Its folder is missing, or on another drive, or on Windows another program looks into the file.
      this.#makeFolder(dirname(place));
      await moveOrCopy(source, place);
    }
    // The new link may lie on the way to a folder that was the site's own.
    if (found.isSymbolicLink()) this.#ownFolders.clear();
  }

  /** Files and broken links that are in the way make room: on the platform, folders have taken their place. */
  #makeFolder(folder: string): void {
    try {
      mkdirSync(folder, { recursive: true });
    } catch (error) {
      const obstacle = listFolders(relative(this.#target, folder).replaceAll(sep, "/"))
        .map((path) => join(this.#target, path))
        .find((path) => !statSync(path, { throwIfNoEntry: false })?.isDirectory() && findItem(path));
      if (!obstacle) throw error;
      unlinkSync(obstacle);
      mkdirSync(folder, { recursive: true });
    }
  }

  async #open(path: string): Promise<string> {
    await pauseOften();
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
    if (!findItem(folder)?.isSymbolicLink()) return;
    const linked = existsSync(folder) && realpathSync(folder);
    unlinkSync(folder);
    // A folder can't hold a copy of itself.
    if (linked && !holds(linked, folder)) await copyDirectory(linked, folder);
  }
}

/** Archives have no smaller units. */
const toSeconds = (file: Stats | undefined) => Math.floor((file?.mtimeMs ?? 0) / 1000);

function findItem(path: string): Stats | undefined {
  try {
    return lstatSync(path, { throwIfNoEntry: false });
  } catch (error) {
    // There is a file in place of its folder.
    if (hasCode(error, "ENOTDIR")) return undefined;
    throw error;
  }
}

/** People may have moved the public folder, or one in it, to another drive. */
async function moveOrCopy(source: string, place: string): Promise<void> {
  try {
    await moveOnto(source, place);
  } catch (error) {
    if (!hasCode(error, "EXDEV")) throw error;
    // The old content is kept by hard links, so nothing may be written into its files.
    await rm(place, { force: true });
    await cp(source, place, { preserveTimestamps: true, verbatimSymlinks: true });
  }
}
