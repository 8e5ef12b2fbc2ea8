import type { StorageProvider } from "../constants/backup.ts";
import type { MultiSite } from "../constants/siteRecords.ts";
import type { SiteServices } from "./SiteJSON.ts";

/** What is known of a backup without opening its repository. A file beside that holds it. */
export interface BackupMetadata {
  snapshotId: string;
  siteId: string;
  siteName: string;
  siteDomain: string;
  /** Missing in backups of old versions. */
  multiSite?: { enabled: boolean; mode?: MultiSite };
  provider: StorageProvider;
  services: SiteServices;
  /** Without the prefix that the ids of Dropbox accounts have. */
  accountId: string;
  resticRepoId: string;
  /** In the form of `Date.toISOString()`. */
  timestamp: string;
  hostname: string;
  /** The user's description. */
  note?: string;
  /** Missing in backups of old versions. */
  paths?: { site: string; database: string };
}
