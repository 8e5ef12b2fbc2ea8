import { existsSync } from "node:fs";
import { mkdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { readSettings } from "../../../shared/constants/settings.ts";
import { ImporterOrvelExport } from "./ImporterOrvelExport.ts";

const dumpName = "orvel-backup-addon-database-dump.sql";

/** For a backup in the cloud, whose files get into the site's folder without an archive. */
export class ImporterOrvelSiteBackup extends ImporterOrvelExport {
  override async extract(): Promise<void> {
    const { backupService, siteData, siteProgress, userData } = this.services;
    const { provider, accountId, resticRepoId, snapshotId } = this.importData.metadata ?? {};
    const { id, longPath } = this.site;
    if (!backupService) throw new Error("This version of Orvel can't restore backups yet.");
    siteProgress.show(id, "Restoring snapshot files");
    await mkdir(longPath, { recursive: true });
    await this.clearSiteFolder([]);
    try {
      const request = { provider, accountId, resticRepoId, snapshotId, targetDir: longPath };
      await backupService.restoreSnapshotFromRepo(request);
    } catch (error) {
      if ((error as Error).message === "Backup password entry cancelled") this.cancel();
      throw error;
    }
    if (!existsSync(this.#dump)) {
      throw new Error(`Uh oh! Trouble importing site. Missing database export at ${this.#dump}`);
    }
    const { backupHistory } = readSettings(userData, "new-site-defaults");
    if (backupHistory === "share" && typeof resticRepoId === "string") {
      siteData.updateSite(id, { remoteBackups: { resticRepoId } });
    }
  }

  override async moveFiles(): Promise<void> {}

  override async importSQL(): Promise<void> {
    this.services.siteProgress.show(this.site.id, "Importing Database");
    await this.importSQLMysqlSource([this.#dump]);
    await rm(this.#dump);
  }

  get #dump(): string {
    return join(this.site.paths.sql, dumpName);
  }
}
