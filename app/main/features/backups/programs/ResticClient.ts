import { realpathSync } from "node:fs";
import { hostname } from "node:os";
import { dirname, join } from "node:path";
import type { StorageProvider } from "../../../../shared/constants/backup.ts";
import { getVuzererorServicePlatform } from "../../../../shared/helpers/getVuzererorServicePlatform.ts";
import type { Logger } from "../../../../shared/logging.ts";
import type { Site } from "../../../../shared/models/Site.ts";
import { processContext } from "../../../../shared/processContext.ts";
import { ExecError } from "../../../../node/commands/execPromise.ts";
import { writeSecureFile } from "../../../../node/files/writeSecureFile.ts";
import type { SitesFloor } from "../../../sites/SitesFloor.ts";
import { getIgnoreFilePath } from "../ignoredFiles/getIgnoreFilePath.ts";
import { listNeededPatterns } from "../ignoredFiles/listNeededPatterns.ts";
import { listIgnoredFiles } from "../ignoredFiles/readIgnoredFiles.ts";
import { buildPathEnv, checkSnapshotId, getRclonePath, getRepoPath, getResticPath } from "../storage/pathHelpers.ts";
import { getProgramPath, rcloneSettings } from "./RcloneClient.ts";
import { runTool } from "./runTool.ts";

/** What opens a repository. Secrets reach the programs only as files. */
export interface ConfigPaths {
  rcloneConfigPath: string;
  resticPasswordPath: string;
}

export interface Repository {
  provider: StorageProvider;
  resticRepoId: string;
  configPaths: ConfigPaths;
}

export interface RestoreTarget {
  targetDir: string;
  /** Ends the restore early. */
  signal?: AbortSignal | undefined;
}

export interface BackupProgress {
  /** From 0 to 1, and growing while restic still finds files. */
  share: number;
}

interface RunOptions {
  /** Those that come after the repository. */
  args?: string[];
  cwd?: string;
  readLine?: (line: string) => void;
  signal?: AbortSignal | undefined;
  lastError?: RegExp;
}

interface StatusLine {
  message_type?: string;
  percent_done?: number;
  snapshot_id?: string;
}

const settings = {
  ...rcloneSettings,
  // In MiB. Providers also slow down whoever writes many small files.
  RESTIC_PACK_SIZE: "64",
  // How often a second the progress is told.
  RESTIC_PROGRESS_FPS: "0.1",
};

/** Works on the repositories in which backups lie. */
export class ResticClient {
  readonly #logger: Logger;

  constructor({ orvelLogger }: Pick<SitesFloor, "orvelLogger">) {
    this.#logger = orvelLogger.child({ thread: "main", class: "ResticClient" });
  }

  /** Into the folder of an operation. */
  createPasswordFile(password: string, folder: string, name = "restic-password"): string {
    const path = join(folder, `${name}.txt`);
    writeSecureFile(path, password);
    return path;
  }

  async initRepository(repository: Repository): Promise<void> {
    this.#logger.info(`Initializing restic repository ${repository.resticRepoId}`);
    await this.#run(["init"], repository);
  }

  /** Gives the id of the snapshot. */
  async createBackup(
    site: Pick<Site, "id" | "longPath">,
    repository: Repository,
    tellProgress: (progress: BackupProgress) => void,
  ): Promise<string> {
    this.#logger.info("Creating backup with restic");
    const { machineInfo } = processContext;
    // As restic sees it, also when a link leads there.
    const longPath = realpathSync(site.longPath);
    const folder = escapePattern(longPath);
    const patterns = [
      ...listIgnoredFiles(getIgnoreFilePath({ longPath }), folder),
      ...listNeededPatterns({ longPath }, escapePattern),
    ];
    const patternsPath = join(dirname(repository.configPaths.resticPasswordPath), "ignored-files.txt");
    writeSecureFile(patternsPath, patterns.join("\n"));
    const args = [
      "--tag=orvel-backup",
      `--tag=siteId__${site.id}`,
      `--host=${getVuzererorServicePlatform()}-${hostname()}-${machineInfo?.id}`,
      "--json",
      `--exclude-file=${patternsPath}`,
      ...["conf", "logs"].map((name) => `--exclude=${folder}/${name}`),
    ];
    let snapshotId: string | undefined;
    const readLine = (line: string) => {
      const status = parseLine(line);
      if (status.message_type === "summary") snapshotId ??= status.snapshot_id;
      if (status.message_type === "status") tellProgress({ share: status.percent_done ?? 0 });
    };
    await this.#run(["backup", "."], repository, { args, cwd: longPath, readLine });
    if (!snapshotId) throw new Error("restic did not say under which id it has stored the backup.");
    return checkSnapshotId(snapshotId);
  }

  async restoreSnapshot(
    repository: Repository,
    snapshotId: string,
    { targetDir, signal }: RestoreTarget,
  ): Promise<void> {
    this.#logger.info(`Restoring snapshot ${snapshotId}`);
    // Newer versions would then ask several times for each further file, which takes hours. Only this line says that no other
    // part of the storage has the same data.
    const lastError = /ignoring error for .*<data\/\w+> does not exist/;
    await this.#run(["restore", checkSnapshotId(snapshotId), "--target", targetDir], repository, { signal, lastError });
  }

  /** Also removes the data that no other snapshot uses. May be repeated when it was cut short. */
  async forgetSnapshot(repository: Repository, snapshotId: string): Promise<void> {
    this.#logger.info(`Forgetting snapshot ${snapshotId}`);
    await this.#run(["forget", checkSnapshotId(snapshotId)], repository);
    try {
      // By itself: with `forget`, it does nothing any more when the snapshot has gone already.
      await this.#run(["prune"], repository);
    } catch (error) {
      this.#logger.warn("The data of old backups could not be packed anew.", { error });
      // There may be no room for that. Then at least what nobody uses goes.
      await this.#run(["prune"], repository, { args: ["--max-repack-size=0"] });
    }
  }

  /** Only tries the password. */
  async open(repository: Repository): Promise<void> {
    await this.#run(["list", "keys"], repository);
  }

  /** The repository has the old password until this is done. */
  async rekeyRepository(repository: Repository, newPasswordPath: string): Promise<void> {
    await this.#run(["key", "passwd"], repository, { args: ["--new-password-file", newPasswordPath] });
  }

  async #run(command: string[], repository: Repository, options?: RunOptions): Promise<void> {
    try {
      await this.#runOnce(command, repository, options);
    } catch (error) {
      if (!isLocked(error)) throw error;
      // An operation that was killed leaves its lock behind. This removes no lock of one that still runs.
      await this.#runOnce(["unlock"], repository);
      await this.#runOnce(command, repository, options);
    }
  }

  async #runOnce(
    command: string[],
    { provider, resticRepoId, configPaths }: Repository,
    { args = [], ...options }: RunOptions = {},
  ): Promise<void> {
    const folder = getResticPath();
    const { rcloneConfigPath, resticPasswordPath } = configPaths;
    const address = `rclone:${provider}:${getRepoPath(provider, resticRepoId)}`;
    const env = {
      ...settings,
      ...process.env,
      RCLONE_CONFIG: rcloneConfigPath,
      PATH: buildPathEnv(folder, getRclonePath(), process.env.PATH),
    };
    await runTool(
      getProgramPath(folder, "restic"),
      [...command, "--repo", address, "--password-file", resticPasswordPath, ...args],
      { env, ...options },
    );
  }
}

const isLocked = (error: unknown) => error instanceof ExecError && error.stderr.includes("already locked");

function parseLine(line: string): StatusLine {
  try {
    return (JSON.parse(line) as StatusLine | null) ?? {};
  } catch {
    // Between its own lines stand messages of others.
    return {};
  }
}

/** A name may have characters that mean something in a pattern. On Windows they can't be escaped. */
function escapePattern(path: string): string {
  return process.platform === "win32" ? path.replaceAll("\\", "/") : path.replace(/[[\]*?\\]/g, String.raw`\$&`);
}
