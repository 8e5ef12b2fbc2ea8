import { readdir, realpath } from "node:fs/promises";
import { dirname, join, sep } from "node:path";
import { formatHomePath } from "../../../../shared/helpers/formatHomePath.ts";
import { hasCode } from "../../../../shared/helpers/hasCode.ts";
import type { Logger } from "../../../../shared/logging.ts";
import type {
  ConnectFileInfo,
  ConnectManifest,
  ConnectManifestIndex,
  ConnectManifestReply,
  SyncInstructions,
} from "../../../../shared/types/ConnectManifest.ts";
import { ResponseBodyError } from "../../../accounts/veltrane/ResponseBodyError.ts";
import { captureException } from "../../../platform/errorReporting/errorReportingClient.ts";
import type { PlatformFloor } from "../../../platform/PlatformFloor.ts";
import { findRemovable } from "./findRemovable.ts";
import { listFolders } from "./listFolders.ts";
import { manifestExcludedFiles } from "./manifestExcludedFiles.ts";
import { readFiles } from "./readFiles.ts";

interface Walk {
  publicFolder: string;
  /** Gets what is found. */
  files: ConnectFileInfo[];
  unread: string[];
  /** The real paths of the folders whose links were followed up to here. */
  linkFolders: string[];
}

const operations = { "-": "add", d: "mkdir", l: "ln" } as const;

/** Finds out how the files of a local and a remote site differ. */
export class ConnectManifestBaseService {
  protected readonly logger: Logger;

  constructor(services: Pick<PlatformFloor, "orvelLogger">) {
    this.logger = services.orvelLogger.child({ thread: "main", class: this.constructor.name });
  }

  /** Windows get failures as answers too, by which they know the request that has failed. `failure` is for the log. */
  protected async answer(
    manifestRequestToken: number,
    failure: string,
    createManifest: () => Promise<ConnectManifest>,
  ): Promise<ConnectManifestReply> {
    try {
      return { manifestRequestToken, response: await createManifest() };
    } catch (error) {
      const capiErrors = error instanceof ResponseBodyError ? error.responseJson : undefined;
      this.logger.error(failure, { eventId: captureException(error), error, capiErrors });
      const details = error instanceof Error ? (error.stack ?? error.message) : String(error);
      return { manifestRequestToken, response: { errorCode: "error-indexing", details } };
    }
  }

  /** Each folder comes before its contents. Links count as what they lead to. */
  async _indexLocal(localRoot: string): Promise<ConnectManifestIndex> {
    const index = { free: null, files: [], unread: [] };
    await this.#recursiveReaddir(".", { ...index, publicFolder: formatHomePath(localRoot), linkFolders: [] });
    return index;
  }

  /**
   * Tells what makes the destination like the source. Without `fullSync`, it keeps files that are newer there. A folder in
   * `rm` may hold files that no index lists, such as a repository: remove it only once it is empty.
   */
  _processIndexes(
    sourceIndex: ConnectManifestIndex,
    destinationIndex: ConnectManifestIndex,
    fullSync = false,
  ): SyncInstructions {
    const instructions: SyncInstructions = { add: [], rm: [], ln: [], mkdir: [] };
    const source = convertToMap(sourceIndex);
    const destination = convertToMap(destinationIndex);
    const unread = new Set(sourceIndex.unread);
    // What lies in a folder is missing from the source only if that has the folder too, and not a link in its place.
    const isUnknown = (path: string) => unread.has(path) || (source.get(path)?.type ?? "d") !== "d";
    for (const [path, file] of source) {
      if (manifestExcludedFiles.covers(path)) continue;
      const existing = destination.get(path);
      if (!existing) instructions[operations[file.type]]?.push(path);
      else if (existing.type === "-" && isOutdated(existing, file, fullSync)) instructions.add.push(path);
    }
    const missing = [...destination.keys()].filter((path) => !source.has(path));
    instructions.rm = findRemovable(missing.filter((path) => !listFolders(path).some(isUnknown)));
    return instructions;
  }

  async #recursiveReaddir(path: string, walk: Walk): Promise<void> {
    const entries = await readdir(join(walk.publicFolder, path), { withFileTypes: true }).catch((error: unknown) => {
      // Caches come and go while the list is made.
      if (path === "." || !hasCode(error, "ENOENT")) throw error;
      walk.unread.push(path);
      return [];
    });
    const links = new Set(entries.filter((entry) => entry.isSymbolicLink()).map(({ name }) => `${path}/${name}`));
    const paths = entries
      .map(({ name }) => `${path}/${name}`)
      .filter((entry) => !manifestExcludedFiles.hasMatch(entry));
    for (const [index, file] of (await readFiles(walk.publicFolder, paths)).entries()) {
      if (!file) {
        this.logger.warn(`Left out of a list of files: ${join(walk.publicFolder, paths[index]!)}`);
        walk.unread.push(paths[index]!);
        continue;
      }
      walk.files.push(file);
      if (file.type === "-") continue;
      const isLink = links.has(file.path);
      const linkFolders = isLink
        ? await followLink(join(walk.publicFolder, file.path), walk.linkFolders)
        : walk.linkFolders;
      if (linkFolders) await this.#recursiveReaddir(file.path, { ...walk, linkFolders });
      else walk.unread.push(file.path);
    }
  }
}

/** Adds the folder of a link to those whose links were followed, unless the link leads in circles. */
async function followLink(link: string, linkFolders: string[]): Promise<string[] | undefined> {
  const followed = [...linkFolders, await realpath(dirname(link))];
  const target = join(await realpath(link), sep);
  return followed.some((folder) => join(folder, sep).startsWith(target)) ? undefined : followed;
}

const convertToMap = ({ files }: ConnectManifestIndex) => new Map(files.map((file) => [file.path, file]));

/** Only whole seconds count, since not all systems keep more. */
function isOutdated(existing: ConnectFileInfo, file: ConnectFileInfo, fullSync: boolean): boolean {
  const difference = Math.floor(file.mtime) - Math.floor(existing.mtime);
  const differs = difference !== 0 || file.size !== existing.size;
  return differs && (fullSync || difference >= 0);
}
