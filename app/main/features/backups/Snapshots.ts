import { existsSync } from "node:fs";
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import type { BackupMetadata } from "../../../shared/types/BackupMetadata.ts";
import type { SnapshotAddress, StorageAccount } from "../../../shared/ipc/backupMessages.ts";
import type { BackupTools } from "./BackupTools.ts";
import { beginOperation } from "./programs/beginOperation.ts";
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

  /** Those in the repositories of a site, the newest first. Fails if none of these can be reached. */
  async listOfSite(
    site: Pick<SiteJSON, "remoteBackups" | "orvelBackupRepoID">,
    account: StorageAccount,
  ): Promise<BackupMetadata[]> {
    const repoIds = getResticRepoIds(site);
    if (repoIds.length === 0) return [];
    await using operation = await beginOperation();
    const { folder } = operation;
    const rcloneConfigPath = await this.#tools.access.connect(account, folder);
    return await this.#listAll(repoIds, async (resticRepoId) => {
      const options = { provider: account.provider, ...toSafeId(account), resticRepoId, rcloneConfigPath };
      await drainOutbox({ ...options, rcloneClient: this.#tools.rcloneClient, logger: this.#tools.logger });
      return await this.#fetchMetadata(account, resticRepoId, { folder, rcloneConfigPath });
    });
  }

  /** Those in all repositories of these accounts, the newest first. Fails if none of these can be reached. */
  async listOfAccounts(accounts: StorageAccount[]): Promise<BackupMetadata[]> {
    return await this.#listAll(accounts, async (account) => {
      await using operation = await beginOperation();
      const { folder } = operation;
      const rcloneConfigPath = await this.#tools.access.connect(account, folder);
      return await this.#fetchMetadata(account, "", { folder, rcloneConfigPath });
    });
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
    await using operation = await beginOperation();
    const { folder } = operation;
    tellStep("Creating connection configuration");
    const rcloneConfigPath = await access.connect(address, folder);
    tellStep("Downloading backup metadata");
    const path = join(folder, name);
    await rcloneClient.copyIfThere({ source: remoteFolder + name, destination: folder, rcloneConfigPath });
    if (!existsSync(path)) throw new Error(`Metadata file not found for snapshot ${snapshotId}`);
    tellStep("Updating metadata");
    const metadata = { ...(JSON.parse(await readFile(path, "utf8")) as BackupMetadata), ...updates };
    await writeFile(path, JSON.stringify(metadata, null, 2));
    tellStep("Uploading updated metadata");
    await rcloneClient.copyFile({ source: path, destination: remoteFolder, rcloneConfigPath });
  }

  /** May be repeated when it was cut short. */
  async delete(address: SnapshotAddress, tellStep: TellStep = () => {}): Promise<void> {
    const { provider, resticRepoId, snapshotId } = address;
    const { access, rcloneClient, resticClient } = this.#tools;
    await using operation = await beginOperation();
    tellStep("Creating connection configuration");
    const opening = { ...address, folder: operation.folder, loadingTitle: "Deleting snapshot..." };
    await access.withResticPasswordRetry(opening, async (repository) => {
      tellStep("Removing snapshot from storage");
      await resticClient.forgetSnapshot(repository, snapshotId);
      tellStep("Removing snapshot metadata");
      const { rcloneConfigPath } = repository.configPaths;
      const path = getMetadataPath(provider, resticRepoId) + getMetadataFileName(snapshotId);
      await rcloneClient.deleteFile(`${provider}:${path}`, rcloneConfigPath);
    });
  }

  /** One place that can't be reached hides nothing of the others. */
  async #listAll<Place>(places: Place[], list: (place: Place) => Promise<BackupMetadata[]>): Promise<BackupMetadata[]> {
    const failures: unknown[] = [];
    const listOrNote = (place: Place) =>
      list(place).catch((error: unknown) => {
        this.#tools.logger.warn("Some backups can't be listed.", { error });
        failures.push(error);
        return [];
      });
    const lists = await Promise.all(places.map(listOrNote));
    if (failures.length > 0 && failures.length === places.length) throw failures[0];
    return sortBackupsByTimestamp(lists.flat());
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
    const source = `${provider}:${getMetadataPath(provider, resticRepoId)}`;
    // Before its first backup, a site has no such folder.
    await this.#tools.rcloneClient.copyIfThere({ source, destination, rcloneConfigPath });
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
