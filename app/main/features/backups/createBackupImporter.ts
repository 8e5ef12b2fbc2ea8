import { rm } from "node:fs/promises";
import { join } from "node:path";
import type { SnapshotAddress } from "../../../shared/ipc/backupMessages.ts";
import { ImporterOrvelSiteBackup } from "../../sites/importers/ImporterOrvelSiteBackup.ts";
import { siteRecordName } from "./backupContent.ts";
import type { BackupService } from "./BackupService.ts";

/** Makes the importer that turns a backup into a new site. */
export function createBackupImporter(backupService: Pick<BackupService, "restoreSnapshotFromRepo">) {
  return class BackupImporter extends ImporterOrvelSiteBackup {
    protected override async restoreSnapshot(targetDir: string): Promise<void> {
      const { provider, accountId, resticRepoId, snapshotId } = this.importData.metadata as unknown as SnapshotAddress;
      const backup = { provider, accountId, resticRepoId, snapshotId };
      await backupService.restoreSnapshotFromRepo({ ...backup, targetDir, signal: this.siteSignal });
      // It holds the passwords of the site that was backed up.
      await rm(join(targetDir, siteRecordName), { force: true });
    }
  };
}
