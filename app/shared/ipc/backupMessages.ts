import type { StorageProvider } from "../constants/backup.ts";
import type { BackupMetadata } from "../types/BackupMetadata.ts";
import type { CloudStorageAccount } from "../types/CloudStorageAccount.ts";
import type { SiteJSON } from "../types/SiteJSON.ts";

/** A backup in a storage account, as its record names it. */
export type SnapshotAddress = Pick<BackupMetadata, "provider" | "accountId" | "resticRepoId" | "snapshotId">;

export interface StorageAccount {
  provider: StorageProvider;
  /** That of Dropbox with or without the prefix `dbid:`. */
  accountId: string;
}

/** Without the id of a repository, the backup is in the site's own. */
type SiteBackup = { site: Pick<SiteJSON, "id"> } & Omit<SnapshotAddress, "resticRepoId"> &
  Partial<Pick<SnapshotAddress, "resticRepoId">>;

interface SiteRepositories extends StorageAccount {
  resticRepoId?: string | undefined;
  /** Of the older kind of backups. */
  orvelBackupRepoId?: string | undefined;
}

/** Questions to the user about backups. */
export interface BackupEvents {
  /** The answer comes on the reply channel, with `submitted` and `password`. */
  "backup:requestPassword": [
    request: { provider: StorageProvider; ownerEmail?: string; loadingTitle?: string },
    replyChannel?: string | null,
  ];
  "backup:closePasswordModal": [];
}

/**
 * Requests about backups. They fail with "Backup password entry cancelled" when the user doesn't give the password that is
 * needed. Those about a site show how it is doing. Creating, restoring and downloading also tell the outcome.
 */
export interface BackupRequests {
  "backup:createBackup": (request: { site: Pick<SiteJSON, "id">; note?: string } & StorageAccount) => void;
  "backup:restoreBackup": (backup: SiteBackup) => void;
  "backup:downloadZip": (backup: SiteBackup) => void;
  "backup:downloadZipForSnapshot": (backup: BackupMetadata) => void;
  "backup:listBackups": (request: { site: Pick<SiteJSON, "id"> } & StorageAccount) => BackupMetadata[];
  /** Without accounts, of all. */
  "backup:getSnapshots": (accounts?: (CloudStorageAccount & { provider: StorageProvider })[]) => BackupMetadata[];
  "backup:getAccounts": () => (CloudStorageAccount & { provider: StorageProvider })[];
  "backup:editBackupDescription": (request: SiteBackup & { newDescription: string }) => void;
  "backup:editSnapshotDescription": (request: { backup: BackupMetadata; newDescription: string }) => void;
  "backup:deleteBackup": (backup: SiteBackup) => void;
  "backup:deleteSnapshot": (backup: SnapshotAddress) => void;
  /** Without a password, the backups get back the usual one. */
  "backup:rekeyResticRepos": (request: SiteRepositories & { site: Pick<SiteJSON, "id">; password?: string }) => void;
  "backup:hasCustomPassword": (repositories: SiteRepositories) => boolean;
  /** Opens the ignore file of a site for editing. */
  "backup:openFileAtPath": (path: string) => void;
}
