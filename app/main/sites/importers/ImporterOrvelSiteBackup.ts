import { existsSync } from "node:fs";
import { rm } from "node:fs/promises";
import { join, relative } from "node:path";
import { BACKUP_DUMP_NAME, BACKUP_PASSWORD_CANCELLED_MESSAGE } from "../../../shared/constants/backup.ts";
import { readSettings } from "../../../shared/constants/settings.ts";
import { ImporterOrvelExport } from "./ImporterOrvelExport.ts";

/**
 * For a backup in the cloud, whose files come without an archive. The feature that makes backups knows how to fetch them.
 */
export abstract class ImporterOrvelSiteBackup extends ImporterOrvelExport {
  /**
   * Puts the files of the backup that `importData.metadata` names into this folder. Fails with
   * `BACKUP_PASSWORD_CANCELLED_MESSAGE` when the user gives no password.
   */
  protected abstract restoreSnapshot(targetDir: string): Promise<unknown>;

  override async extract(): Promise<void> {
    const { siteData, siteProgress, userData } = this.services;
    const { id, longPath } = this.site;
    siteProgress.show(id, "Restoring snapshot files");
    const origin = await this.createOrigin();
    try {
      await this.restoreSnapshot(origin);
    } catch (error) {
      if ((error as Error).message === BACKUP_PASSWORD_CANCELLED_MESSAGE) this.cancel();
      throw error;
    }
    if (!existsSync(join(origin, relative(longPath, this.#dump)))) {
      throw new Error(`Uh oh! Trouble importing site. Missing database export at ${this.#dump}`);
    }
    const { backupHistory } = readSettings(userData, "new-site-defaults");
    const resticRepoId = this.importData.metadata?.resticRepoId;
    if (backupHistory === "share" && typeof resticRepoId === "string") {
      siteData.updateSite(id, { remoteBackups: { resticRepoId } });
    }
  }

  override async moveFiles(): Promise<void> {
    await this.placeFiles();
  }

  override async importSQL(): Promise<void> {
    this.services.siteProgress.show(this.site.id, "Importing Database");
    await this.importSQLMysqlSource([this.#dump]);
    await rm(this.#dump);
  }

  get #dump(): string {
    return join(this.site.paths.sql, BACKUP_DUMP_NAME);
  }
}
