/**
 * Opens every repository without a password of the user's own, on any computer, so the shipped value never changes.
 * Read it through the settings group `backup-settings`, by which an installation can bring its own.
 */
export const DEFAULT_RESTIC_PASSWORD = "quixbel";

/** Windows see no more of a failure than its message, and by this one they know that the user has cancelled. */
export const BACKUP_PASSWORD_CANCELLED_MESSAGE = "Backup password entry cancelled";
