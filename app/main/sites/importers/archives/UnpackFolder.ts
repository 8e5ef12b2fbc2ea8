import {
  chmodSync,
  closeSync,
  constants,
  copyFileSync,
  existsSync,
  futimesSync,
  mkdirSync,
  openSync,
  realpathSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeSync,
} from "node:fs";
import { dirname, isAbsolute } from "node:path";
import type { Logger } from "../../../../shared/logging.ts";
import { holds } from "../../registry/siteFolders.ts";
import { resolveInside } from "./resolveInside.ts";

/**
 * Fills a new folder with the entries of an archive, and never writes anywhere else, whatever the archive holds. While
 * files are written, the folder has no links through which they could leave it.
 */
export class UnpackFolder {
  readonly #folder: string;
  readonly #logger: Logger;
  /** The modes by path. 0 stands for the usual one. */
  readonly #folders = new Map<string, number>();
  /** The targets by the paths of the links. */
  readonly #links = new Map<string, string>();

  constructor(folder: string, logger: Logger) {
    this.#folder = folder;
    this.#logger = logger;
  }

  addFolder(name: string, mode: number): void {
    const path = resolveInside(this.#folder, name);
    this.#createFolder(path);
    this.#folders.set(path, mode);
  }

  async addFile(
    name: string,
    { mode, modified }: { mode: number; modified?: Date | undefined },
    blocks: AsyncIterable<Uint8Array>,
  ): Promise<void> {
    const path = resolveInside(this.#folder, name);
    this.#createFolder(dirname(path));
    // The owner can always read and change it, and it never runs with the rights of others.
    const file = openSync(path, "w", mode ? (mode & 0o777) | 0o600 : 0o644);
    try {
      for await (const block of blocks) {
        for (let written = 0; written < block.length;) written += writeSync(file, block, written);
      }
      if (modified && !Number.isNaN(modified.getTime())) futimesSync(file, modified, modified);
    } finally {
      closeSync(file);
    }
  }

  /** For a file that is the same as an earlier one in the archive. */
  addCopy(name: string, originalName: string): void {
    const path = resolveInside(this.#folder, name);
    this.#createFolder(dirname(path));
    const original = resolveInside(this.#folder, originalName);
    copyFileSync(original, path);
    const { atime, mtime } = statSync(original);
    utimesSync(path, atime, mtime);
  }

  addLink(name: string, target: string): void {
    this.#links.set(resolveInside(this.#folder, name), target);
  }

  /** Creates the links, apart from those that lead outside or nowhere. */
  finish(): void {
    // While there are no links yet, no folder can be created through one.
    for (const path of this.#links.keys()) this.#createFolder(dirname(path));
    for (const [path, target] of this.#links) {
      if (!existsSync(path) && !isAbsolute(target)) symlinkSync(target, path);
    }
    // Only now is it known where a link over other links leads.
    for (const path of this.#links.keys()) {
      if (isLinkInside(this.#folder, path)) continue;
      this.#logger.warn("A link in an archive leads outside or nowhere, so it is left out.", { path });
      rmSync(path, { force: true });
    }
    // Last, because they may forbid writing.
    for (const [path, mode] of this.#folders) if (mode) chmodSync(path, (mode & 0o777) | constants.S_IRWXU);
  }

  #createFolder(path: string): void {
    if (this.#folders.has(path)) return;
    mkdirSync(path, { recursive: true });
    this.#folders.set(path, 0);
  }
}

/** False also for a link to nothing: what comes there later could be anything. */
export function isLinkInside(folder: string, path: string): boolean {
  try {
    return holds(realpathSync(folder), realpathSync(path));
  } catch {
    return false;
  }
}
