import type { BackupMetadata } from "../../shared/types/BackupMetadata.ts";
import { orvelHistory } from "../_helpers/orvelHistory.ts";
import type { BackupSource } from "../_stores/ImportBackupStore.ts";
import { $root } from "../_stores/RootStore.ts";

/** Opens the sheet that makes a new site from a backup. */
export function createSiteFromBackup(backup: BackupMetadata, source: BackupSource): void {
  $root.$importBackup.setBackupMetadata(backup, source);
  orvelHistory.push("/main/import-backup/");
}
