import { join } from "node:path";
import type { StorageProvider } from "../../../../shared/constants/backup.ts";
import type { Logger } from "../../../../shared/logging.ts";
import type { ExecError } from "../../../../node/commands/execPromise.ts";
import { writeSecureFile } from "../../../../node/files/writeSecureFile.ts";
import type { AccountsFloor } from "../../../accounts/AccountsFloor.ts";
import { buildPathEnv, getRclonePath } from "../storage/pathHelpers.ts";
import { runTool } from "./runTool.ts";

/** The user's accounts at a provider of cloud storage. */
export type CloudProvider = Pick<
  AccountsFloor["dropbox"],
  "getAccount" | "getAccounts" | "getClientId" | "getValidAccessToken"
>;

export type CloudProviders = Record<StorageProvider, CloudProvider>;

interface Copy {
  source: string;
  /** A folder. Files of the same names are replaced. */
  destination: string;
  rcloneConfigPath: string;
}

/** restic passes these on to the `rclone` that it runs. */
export const rcloneSettings = {
  // Providers slow down whoever asks more often.
  RCLONE_TPSLIMIT: "10",
  // Otherwise a backup that people delete to make room goes on taking it for a month.
  RCLONE_DRIVE_USE_TRASH: "false",
};

/** How long the token in a configuration is good for. Operations that take longer have to write it anew before. */
const neededSeconds = 30 * 60;

/** With which `rclone` ends when a folder or file is not there. */
const missingCodes: ExecError["code"][] = [3, 4];

const remoteTypes: Record<StorageProvider, string> = { dropbox: "dropbox", googleDrive: "drive" };

/** Copies files from and to the user's cloud storage. */
export class RcloneClient {
  readonly #cloudProviders: CloudProviders;
  readonly #logger: Logger;

  constructor({ dropbox, googleDrive, orvelLogger }: CloudProviders & Pick<AccountsFloor, "orvelLogger">) {
    this.#cloudProviders = { dropbox, googleDrive };
    this.#logger = orvelLogger.child({ thread: "main", class: "RcloneClient" });
  }

  /** Writes the access to an account into the folder of an operation. The programs don't get what would renew it. */
  async createConfigFile(account: { accountId: string; provider: StorageProvider }, folder: string): Promise<string> {
    const path = join(folder, "rclone.conf");
    writeSecureFile(path, await this.#buildConfig(account));
    return path;
  }

  async #buildConfig({ accountId, provider }: { accountId: string; provider: StorageProvider }): Promise<string> {
    const cloudProvider = this.#cloudProviders[provider];
    const accessToken = await cloudProvider.getValidAccessToken(accountId, neededSeconds);
    // Without this time, `rclone` would never look for a newer token in the file.
    const expiry = new Date(Date.now() + neededSeconds * 1000).toISOString();
    const token = { access_token: accessToken, token_type: "Bearer", expiry };
    return [
      `[${provider}]`,
      `type = ${remoteTypes[provider]}`,
      `client_id = ${cloudProvider.getClientId()}`,
      `token = ${JSON.stringify(token)}`,
    ].join("\n");
  }

  async copyFile({ source, destination, rcloneConfigPath }: Copy): Promise<void> {
    this.#logger.info(`Copying from ${source} to ${destination}`);
    await this.#run(["copy", source, destination], rcloneConfigPath);
  }

  /** Copies nothing if the source is not there. */
  async copyIfThere({ source, destination, rcloneConfigPath }: Copy): Promise<void> {
    this.#logger.info(`Copying from ${source} to ${destination}`);
    await this.#findAndRun(["copy", source, destination], rcloneConfigPath);
  }

  /** Also done when the file has gone already. */
  async deleteFile(remotePath: string, rcloneConfigPath: string): Promise<void> {
    this.#logger.info(`Deleting remote file: ${remotePath}`);
    await this.#findAndRun(["delete", remotePath], rcloneConfigPath);
  }

  async isThere(remotePath: string, rcloneConfigPath: string): Promise<boolean> {
    return await this.#findAndRun(["lsf", remotePath], rcloneConfigPath);
  }

  /** Returns whether what the command is about is there. */
  async #findAndRun(args: string[], rcloneConfigPath: string): Promise<boolean> {
    try {
      await this.#run(args, rcloneConfigPath);
      return true;
    } catch (error) {
      if (!missingCodes.includes((error as ExecError).code)) throw error;
      return false;
    }
  }

  async #run(args: string[], rcloneConfigPath: string): Promise<void> {
    const folder = getRclonePath();
    const env = {
      ...rcloneSettings,
      ...process.env,
      RCLONE_CONFIG: rcloneConfigPath,
      PATH: buildPathEnv(folder, process.env.PATH),
    };
    await runTool(getProgramPath(folder, "rclone"), args, { env });
  }
}

export const getProgramPath = (folder: string, name: string) =>
  join(folder, process.platform === "win32" ? `${name}.exe` : name);
