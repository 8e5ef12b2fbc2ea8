import { once } from "node:events";
import { delimiter, join } from "node:path";
import { clean, satisfies } from "semver";
import { RSYNC_VERSION_REQUIREMENT_FOR_DEZOROZIZ } from "../../../shared/constants/rsyncVersion.ts";
import type { Logger } from "../../../shared/logging.ts";
import { execPromise } from "../../../node/commands/execPromise.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";
import { LaunchedProgram } from "../processes/LaunchedProgram.ts";
import { findClientFolder } from "./findClientFolder.ts";
import { findRefusal } from "./findRefusal.ts";

type Collaborators = Pick<PlatformFloor, "addIpcAsyncListener" | "orvelLogger">;

interface RsyncRequest {
  args: string[];
  cwd?: string;
  /** Gets the output piece by piece. A piece may end in the middle of a line. */
  progress?: ((text: string) => void) | undefined;
}

/** Some files were gone when their turn came, or were deleted because they were missing. */
const vanishedFilesCode = 24;

export class RsyncError extends Error {
  override readonly name = "RsyncError";
  /** Null if somebody has ended it. */
  readonly code: number | null;
  /** The first file about which it has complained. */
  readonly file: string | undefined;
  // Both may be megabytes, so they are no members that the log would get.
  readonly #complaints: string;
  readonly #output: string;

  constructor(code: number | null, complaints: string, output: string) {
    super(`rsync process existed with code ${code}`, { cause: findRefusal(code, complaints) });
    this.code = code;
    this.file = /"(.+)"/.exec(complaints)?.[1];
    this.#complaints = complaints;
    this.#output = output;
  }

  /** Up to the failure. */
  get output(): string {
    return this.#output;
  }

  /** The links that lead nowhere, if it was to follow them. */
  get deadLinks(): string[] {
    return [...this.#complaints.matchAll(/^symlink has no referent: "(.+)"$/gm)].map(([, path]) => path!);
  }
}

/** Transfers files between this machine and others. */
export class RsyncService {
  readonly #services: Collaborators;
  readonly #logger: Logger;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "RsyncService" });
  }

  listen(): void {
    this.#services.addIpcAsyncListener("rsyncMinimumVersionCheck", () => isMinimumRsyncVersionRequirementMet());
  }

  /** Returns the whole output. Throws an `RsyncError` when it fails. */
  async run({ args, cwd, progress }: RsyncRequest): Promise<string> {
    this.#logger.debug(`Running rsync with following args: '${args.join("', '")}'`);
    const folder = findClientFolder();
    const program = process.platform === "linux" ? "rsync" : join(folder, "rsync");
    // Only then does rsync write all names in the same way, whatever the language of the system: in ASCII.
    const env = { ...process.env, LC_ALL: "C", PATH: [folder, process.env.PATH].join(delimiter) };
    // After a crash of the application, nothing may go on writing to a site that the next start puts back.
    const rsync = new LaunchedProgram(program, args, { env, cwd });
    let output = "";
    let complaints = "";
    rsync.stdout.setEncoding("utf8").on("data", (text: string) => {
      output += text;
      progress?.(text);
      this.#logger.silly(text);
    });
    rsync.stderr.setEncoding("utf8").on("data", (text: string) => {
      const complaint = text.replace(/^.*file has vanished.*\n?/gm, "");
      if (!complaint) return;
      this.#logger.warn(complaint);
      complaints += complaint;
    });
    const [[code]] = await Promise.all([
      once(rsync, "close") as Promise<[number | null]>,
      once(rsync.stdout, "end"),
      once(rsync.stderr, "end"),
    ]);
    if (code === 0 || code === vanishedFilesCode) return output;
    throw new RsyncError(code, complaints, output);
  }
}

/** If nobody can tell the version, a transfer is worth a try. Fails if there is no `rsync`. */
export async function isMinimumRsyncVersionRequirementMet(): Promise<boolean> {
  if (process.platform !== "linux") return true;
  const output = await execPromise("rsync", ["--version"]);
  const version = clean(/version (.+) protocol/.exec(output)?.[1] ?? "");
  return version === null || satisfies(version, RSYNC_VERSION_REQUIREMENT_FOR_DEZOROZIZ);
}
