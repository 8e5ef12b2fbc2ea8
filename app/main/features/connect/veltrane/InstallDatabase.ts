import { setTimeout as delay } from "node:timers/promises";
import { hasCode } from "../../../../shared/helpers/hasCode.ts";
import type { Logger } from "../../../../shared/logging.ts";
import { isFullDisk } from "../../../../node/isFullDisk.ts";
import { requirePlainPrefix } from "../requirePlainPrefix.ts";
import {
  createDatabaseCommand,
  type DatabaseTask,
  getTransferFile,
  type Outcome,
  readOutcome,
  readTablePrefix,
} from "./databaseCommands.ts";
import { lostConnection } from "./describeFailure.ts";
import type { VELBaseService } from "./VELBaseService.ts";

export interface Replacement {
  dumpSizeBytes: number;
  /** Of the tables in the dump. If nobody knows it, the configuration keeps the old one. */
  prefix: string | undefined;
  /** What stands in the dump, and what is to take its place. */
  addresses: { old: string; new: string; isPattern?: boolean }[];
}

/** The database has not been replaced. */
export class ReplacementError extends Error {
  override readonly name = "ReplacementError";
  readonly outcome: Exclude<Outcome, "pushed"> | "unknown";

  constructor(message: string, outcome: ReplacementError["outcome"]) {
    super(message);
    this.outcome = outcome;
  }
}

/** Waits for a command that exports a database. Gives the prefix of its tables. */
export async function databaseExported(command: Promise<string>): Promise<string> {
  const output = await command.catch((cause: unknown) => {
    if (hasCode(cause, "255")) throw cause;
    throw new Error("Veltrane can't export its database. The disk there may be full.", { cause });
  });
  if (readOutcome(output) === "broken") {
    throw new ReplacementError("An earlier push has left no working database there.", "broken");
  }
  if (!output.includes("table_prefix=")) throw new Error(`Veltrane can't export its database: ${findReason(output)}`);
  return requirePlainPrefix(readTablePrefix(output));
}

/** Gives the last words of a command that has failed. Of a full disk, people would think that it is their own. */
function findReason(output: string): string {
  const reason = output.trim().split("\n").at(-1);
  return !reason || isFullDisk(reason) ? "The disk there may be full." : reason;
}

/** Before each question how a replacement has ended: people may be taking their computer to another network. */
const pausesMs = [0, 2000, 10_000, 30_000, 60_000];

/** The database of an environment on Veltrane, which may be that of somebody's live site. */
export class InstallDatabase {
  readonly #connection: Pick<VELBaseService, "sshExec" | "uploadFilesToRemote">;
  readonly #installName: string;
  readonly #logger: Logger;
  readonly #replacementId: string;

  constructor(
    connection: Pick<VELBaseService, "sshExec" | "uploadFilesToRemote">,
    installName: string,
    logger: Logger,
    replacementId: string,
  ) {
    this.#connection = connection;
    this.#installName = installName;
    this.#logger = logger;
    this.#replacementId = replacementId;
  }

  /** Keeps what is in the database, for a replacement that fails. Returns the prefix of its tables. */
  async backUp(): Promise<string> {
    this.#logger.info(`Creating backup of remote database of ${this.#installName}`);
    return await databaseExported(this.#run({ task: "back_up" }));
  }

  /** Needs the backup. `folder` has the dump. */
  async upload(folder: string): Promise<void> {
    this.#logger.info("Uploading local database dump...");
    const transferFile = getTransferFile(this.#replacementId);
    const request = { veltraneInstallName: this.#installName, sourceDir: folder, filePaths: [transferFile] };
    const output = await this.#connection.uploadFilesToRemote(request);
    if (!output.includes(transferFile)) throw new Error("Error while uploading the local database dump.");
  }

  /** Needs the dump there. Also finds out how it has ended when the connection is lost meanwhile. */
  async replace({ addresses, dumpSizeBytes, prefix = "" }: Replacement): Promise<void> {
    this.#logger.info("Replacing remote database.");
    let outcome: Outcome | "unknown";
    let message: string;
    try {
      const args = addresses.flatMap((address) => [address.old, address.new, address.isPattern ? "--regex" : ""]);
      const output = await this.#run({ task: "replace", values: { size: dumpSizeBytes, prefix }, args });
      outcome = readOutcome(output);
      message =
        outcome === "unchanged"
          ? "The new database did not arrive whole. The disk there may be full, or somebody else may be pushing too."
          : `Veltrane can't use the new database: ${findReason(output)}`;
      if (outcome !== "pushed") this.#logger.warn("A remote database was not replaced.", { outcome, output });
    } catch (error) {
      this.#logger.warn("The connection was lost while a remote database was being replaced.", { error });
      outcome = await this.learnOutcome();
      message = lostConnection;
    }
    if (outcome !== "pushed") throw new ReplacementError(message, outcome);
  }

  /** Waits for a replacement that nobody has heard of any more. Also removes the dump. */
  async learnOutcome(mostQuestions = pausesMs.length): Promise<Outcome | "unknown"> {
    for (const pauseMs of pausesMs.slice(0, mostQuestions)) {
      await delay(pauseMs);
      if (globalThis.quitFlags.willQuitApp) break;
      try {
        return readOutcome(await this.#run({ task: "tell_outcome" }));
      } catch (error) {
        this.#logger.warn("Veltrane can't be asked how a push has ended.", { error });
      }
    }
    return "unknown";
  }

  async #run(task: Omit<DatabaseTask, "id" | "installName">): Promise<string> {
    const command = createDatabaseCommand({ installName: this.#installName, id: this.#replacementId, ...task });
    return await this.#connection.sshExec({ veltraneInstallName: this.#installName, prefix: "db+push", command });
  }
}
