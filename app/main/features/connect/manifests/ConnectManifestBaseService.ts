import type { Stats } from "node:fs";
import { readdir, realpath, stat } from "node:fs/promises";
import { dirname, join, sep } from "node:path";
import { formatHomePath } from "../../../../shared/helpers/formatHomePath.ts";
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
import { manifestExcludedFiles } from "./manifestExcludedFiles.ts";

interface Walk {
  /** Gets what is found. */
  files: ConnectFileInfo[];
  /** The real paths of the folders whose links were followed up to here. */
  linkFolders: string[];
}

/** One by one takes four times as long. With more, requests from windows would wait for a slow disk. */
const statusesAtOnce = 64;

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
    const files: ConnectFileInfo[] = [];
    await this.#recursiveReaddir(formatHomePath(localRoot), ".", { files, linkFolders: [] });
    return { free: null, files };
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
    for (const [path, file] of source) {
      if (manifestExcludedFiles.covers(path)) continue;
      const existing = destination.get(path);
      if (!existing) instructions[operations[file.type]]?.push(path);
      else if (existing.type === "-" && isOutdated(existing, file, fullSync)) instructions.add.push(path);
    }
    instructions.rm = findRemovable([...destination.keys()].filter((path) => !source.has(path)));
    return instructions;
  }

  async #recursiveReaddir(folder: string, path: string, walk: Walk): Promise<void> {
    const entries = await readdir(folder, { withFileTypes: true });
    const wanted = entries.filter(({ name }) => !manifestExcludedFiles.hasMatch(`${path}/${name}`));
    for (let start = 0; start < wanted.length; start += statusesAtOnce) {
      const batch = wanted.slice(start, start + statusesAtOnce);
      const statuses = await Promise.all(batch.map(({ name }) => this.#readStatus(join(folder, name))));
      for (const [index, entry] of batch.entries()) {
        const status = statuses[index];
        if (!status) continue;
        const [place, entryPath] = [join(folder, entry.name), `${path}/${entry.name}`];
        const type = status.isDirectory() ? "d" : "-";
        walk.files.push({ type, path: entryPath, size: status.size, mtime: Math.floor(status.mtimeMs / 1000) });
        if (type === "-") continue;
        const linkFolders = entry.isSymbolicLink() ? await followLink(place, walk.linkFolders) : walk.linkFolders;
        if (linkFolders) await this.#recursiveReaddir(place, entryPath, { ...walk, linkFolders });
      }
    }
  }

  async #readStatus(place: string): Promise<Stats | undefined> {
    try {
      return await stat(place);
    } catch (error) {
      this.logger.warn(`Left out of a list of files: ${place}`, { error });
      return undefined;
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
