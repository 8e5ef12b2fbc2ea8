const texts: Record<string, string> = {
  exporting_db: "Exporting DB",
  updating_wp: "Updating WP",
  halted: "stopped",
  backing_up: "Backing up",
  restoring_backup: "Restoring backup",
  deleting_backup: "Deleting backup",
  downloading_backup: "Downloading backup",
  importing_backup: "Importing backup",
};

/** Returns a site's status as a text for users. Returns everything but strings unchanged. */
export function siteStatusText<T>(status: T): T | string {
  if (typeof status !== "string") return status;
  if (status.startsWith("pulling_")) return "Pulling";
  if (status.startsWith("pushing_")) return "Pushing";
  return texts[status] ?? status;
}
