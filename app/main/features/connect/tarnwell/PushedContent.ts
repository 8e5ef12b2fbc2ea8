import {
  createReadStream,
  fstatSync,
  lstatSync,
  openSync,
  readFileSync,
  closeSync,
  type Stats,
  statSync,
} from "node:fs";
import { join } from "node:path";
import { WriteEntry } from "tar";
import { hasCode } from "../../../../shared/helpers/hasCode.ts";
import type { Logger } from "../../../../shared/logging.ts";
import type { SyncInstructions } from "../../../../shared/types/ConnectManifest.ts";
import { resolveInside } from "../../../sites/importers/archives/resolveInside.ts";
import { listFolders } from "../manifests/listFolders.ts";

const headerSize = 768;
const pieceSize = 256 * 1024;

/** What a push brings to Tarnwell, and what it changes there. */
export class PushedContent {
  readonly #publicFolder: string;
  readonly #instructions: SyncInstructions;
  readonly #dump: string | undefined;
  readonly #logger: Logger;

  /** Without `dump`, the platform keeps its database. */
  constructor(publicFolder: string, instructions: SyncInstructions, dump: string | undefined, logger: Logger) {
    this.#publicFolder = publicFolder;
    this.#instructions = instructions;
    this.#dump = dump;
    this.#logger = logger;
  }

  /** Roughly that of the archive before its compression. Throws if all that was asked for is gone. */
  measure(): number {
    const { add, ...others } = this.#instructions;
    const files = add.flatMap((path) => this.#find(path) ?? []);
    const hasMore = this.#dump !== undefined || Object.values(others).flat().length > 0;
    if (files.length === 0 && !hasMore) throw new Error("The files to push are no longer there.");
    const sizes = [...files, ...(this.#dump ? [statSync(this.#dump)] : [])].map(({ size }) => headerSize + size);
    return sizes.reduce((sum, size) => sum + size, 0);
  }

  /** People may work on the site meanwhile. The platform learns at the end what it has really got. */
  *readEntries(): Generator<WriteEntry> {
    const { add, rm, ...others } = this.#instructions;
    const added: string[] = [];
    for (const path of add) {
      const entry = this.#readEntry(path);
      if (entry) {
        added.push(path);
        yield entry;
      } else {
        this.#logger.warn(`Left out of a push, since it is gone: ${path}`);
      }
    }
    const manifest = JSON.stringify({ ...others, add: added, rm: rm.filter((path) => this.#isGone(path)) });
    yield new WriteEntry({ path: ".connect-manifest.json", mode: 0o600 }, Buffer.from(manifest));
    if (!this.#dump) return;
    const { size } = statSync(this.#dump);
    yield new WriteEntry({ path: ".connect-push.sql", mode: 0o600, size }, createReadStream(this.#dump));
  }

  /** Follows links, as the list of files does: on the platform, a link to a folder of this computer would lead nowhere. */
  #find(path: string): Stats | undefined {
    const found = statSync(resolveInside(this.#publicFolder, path), { throwIfNoEntry: false });
    // Fails if it is not a single file that has gone, but the drive with all of them.
    if (!found) statSync(this.#publicFolder);
    // Whoever opens a pipe waits until somebody writes into it.
    return found?.isFile() || found?.isDirectory() ? found : undefined;
  }

  #readEntry(path: string): WriteEntry | undefined {
    const found = this.#find(path);
    if (!found) return undefined;
    const mode = found.mode & 0o777;
    if (found.isDirectory()) return new WriteEntry({ path, type: "Directory", mode });
    let file: number;
    try {
      file = openSync(join(this.#publicFolder, path), "r");
    } catch (error) {
      if (hasCode(error, "ENOENT")) return undefined;
      throw error;
    }
    const { mtimeMs, size } = fstatSync(file);
    // The one of the file is rounded, so it may be in the next second.
    const mtime = new Date(mtimeMs);
    // Logs may grow meanwhile.
    if (size >= pieceSize) {
      return new WriteEntry({ path, mode, mtime, size }, createReadStream("", { fd: file, end: size - 1 }));
    }
    const content = readFileSync(file);
    closeSync(file);
    return new WriteEntry({ path, mode, mtime }, content);
  }

  /** The list of files lacks links that lead nowhere, such as to a drive that is not connected now. */
  #isGone(path: string): boolean {
    return listFolders(path).every((each) => {
      const place = join(this.#publicFolder, each);
      if (!lstatSync(place, { throwIfNoEntry: false })) return true;
      return each !== path && statSync(place, { throwIfNoEntry: false })?.isDirectory();
    });
  }
}
