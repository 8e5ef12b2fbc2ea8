import { existsSync } from "node:fs";
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import type { BackupMetadata } from "../../../shared/types/BackupMetadata.ts";
import type { SnapshotAddress, StorageAccount } from "../../../shared/ipc/backupMessages.ts";
import type { BackupTools } from "./BackupTools.ts";
import { duringOperation } from "./programs/duringOperation.ts";
import { getAccountIds } from "./storage/getAccountIds.ts";
import { getBackupMetadataFromFiles, sortBackupsByTimestamp } from "./storage/getBackupMetadataFromFiles.ts";
import { drainOutbox } from "./storage/metadata.ts";
import { getMetadataFileName, getMetadataPath } from "./storage/pathHelpers.ts";

type TellStep = (step: string) => void;

/** The backups in the user's storage. */
export class Snapshots {
  readonly #tools: BackupTools;

  constructor(tools: BackupTools) {
    this.#tools = tools;
  }

  /** Those in the repositories of a site, the newest first. A repository that can't be reached has none. */
  async listOfSite(
    site: Pick<SiteJSON, "remoteBackups" | "orvelBackupRepoID">,
    account: StorageAccount,
  ): Promise<BackupMetadata[]> {
    const repoIds = getResticRepoIds(site);
    if (repoIds.length === 0) return [];
    return await duringOperation(async (folder) => {
      const rcloneConfigPath = await this.#tools.access.connect(account, folder);
      const lists: BackupMetadata[][] = [];
      for (const resticRepoId of repoIds) {
        const options = { provider: account.provider, ...toSafeId(account), resticRepoId, rcloneConfigPath };
        await drainOutbox({ ...options, rcloneClient: this.#tools.rcloneClient, logger: this.#tools.logger });
        lists.push(await this.#fetchMetadata(account, resticRepoId, { folder, rcloneConfigPath }));
      }
      return sortBackupsByTimestamp(lists.flat());
    });
  }

  /** Those in all repositories of these accounts, the newest first. An account that can't be reached has none. */
  async listOfAccounts(accounts: StorageAccount[]): Promise<BackupMetadata[]> {
    const listOfAccount = (account: StorageAccount) =>
      duringOperation(async (folder) => {
        const rcloneConfigPath = await this.#tools.access.connect(account, folder);
        return await this.#fetchMetadata(account, "", { folder, rcloneConfigPath });
      }).catch((error: unknown) => {
        this.#tools.logger.warn(`Failed to fetch metadata for provider ${account.provider}`, { error });
        return [];
      });
    return sortBackupsByTimestamp((await Promise.all(accounts.map(listOfAccount))).flat());
  }

  /** Changes what is known of a backup. All other members stay. */
  async updateSnapshotMetadata(
    address: SnapshotAddress,
    updates: Partial<BackupMetadata>,
    tellStep: TellStep = () => {},
  ): Promise<void> {
    const { provider, resticRepoId, snapshotId } = address;
    const { access, rcloneClient } = this.#tools;
    const name = getMetadataFileName(snapshotId);
    const remoteFolder = `${provider}:${getMetadataPath(provider, resticRepoId)}`;
    await duringOperation(async (folder) => {
      tellStep("Creating connection configuration");
      const rcloneConfigPath = await access.connect(address, folder);
      tellStep("Downloading backup metadata");
      const path = join(folder, name);
      await rcloneClient.copyFile({ source: remoteFolder + name, destination: folder, rcloneConfigPath });
      if (!existsSync(path)) throw new Error(`Metadata file not found for snapshot ${snapshotId}`);
      tellStep("Updating metadata");
      const metadata = { ...(JSON.parse(await readFile(path, "utf8")) as BackupMetadata), ...updates };
      await writeFile(path, JSON.stringify(metadata, null, 2));
      tellStep("Uploading updated metadata");
      await rcloneClient.copyFile({ source: path, destination: remoteFolder, rcloneConfigPath });
    });
  }

  /** May be repeated when it was cut short. */
  async delete(address: SnapshotAddress, tellStep: TellStep = () => {}): Promise<void> {
    const { provider, resticRepoId, snapshotId } = address;
    const { access, rcloneClient, resticClient } = this.#tools;
    await duringOperation((folder) => {
      tellStep("Creating connection configuration");
      return access.withResticPasswordRetry(
        { ...address, folder, loadingTitle: "Deleting snapshot..." },
        async (repository) => {
          tellStep("Removing snapshot from storage");
          await resticClient.forgetSnapshot(repository, snapshotId);
          tellStep("Removing snapshot metadata");
          const { rcloneConfigPath } = repository.configPaths;
          const path = getMetadataPath(provider, resticRepoId) + getMetadataFileName(snapshotId);
          await rcloneClient.deleteFile(`${provider}:${path}`, rcloneConfigPath);
        },
      );
    });
  }

  /** Without the id of a repository, for all in the account. */
  async #fetchMetadata(
    account: StorageAccount,
    resticRepoId: string,
    { folder, rcloneConfigPath }: { folder: string; rcloneConfigPath: string },
  ): Promise<BackupMetadata[]> {
    const { provider } = account;
    const destination = join(folder, `metadata-${resticRepoId}`);
    await mkdir(destination);
    try {
      const source = `${provider}:${getMetadataPath(provider, resticRepoId)}`;
      await this.#tools.rcloneClient.copyFile({ source, destination, rcloneConfigPath });
    } catch (error) {
      // Before its first backup, a site has no such folder.
      this.#tools.logger.warn("Failed to copy metadata from remote", { error });
      return [];
    }
    return await getBackupMetadataFromFiles(destination, { provider, ...toSafeId(account) }, this.#tools.logger);
  }
}

/** The own one and that of the older kind of backups. New backups never go to the latter. */
export function getResticRepoIds({
  remoteBackups,
  orvelBackupRepoID,
}: Pick<SiteJSON, "remoteBackups" | "orvelBackupRepoID">): string[] {
  return [...new Set([remoteBackups?.resticRepoId, orvelBackupRepoID])].filter(
    (id) => id !== undefined && id !== "",
  ) as string[];
}

const toSafeId = ({ provider, accountId }: StorageAccount) => ({
  safeAccountId: getAccountIds(provider, accountId).safeId,
});
