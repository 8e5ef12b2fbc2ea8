/**
 * The password of all backups for which the user has not set their own. They must open on any computer, so it never
 * changes. Read it through the settings group `backup-settings`, where an installation can set another one.
 */
export const DEFAULT_RESTIC_PASSWORD = "quixbel";

/** Windows only get the message of an error. By this one, they know that the user has cancelled. */
export const BACKUP_PASSWORD_CANCELLED_MESSAGE = "Backup password entry cancelled";

/** The keys of the services that keep backups. They stand in stored files and name the remotes of `rclone`. */
export const storageProviders = ["dropbox", "googleDrive"] as const;
export type StorageProvider = (typeof storageProviders)[number];

export const storageProviderNames: Record<StorageProvider, string> = {
  dropbox: "Dropbox",
  googleDrive: "Google Drive",
};

/** The database in a backup. Those of old versions have it under the same name. */
export const BACKUP_DUMP_NAME = "orvel-backup-addon-database-dump.sql";

/** In the folder of each site: the patterns of what its backups leave out. */
export const IGNORE_FILE_NAME = ".orvelbackupaddonignore.txt";

/** The most characters of a backup's description. */
export const TEXT_DESCRIPTION_INPUT_MAX = 255;
