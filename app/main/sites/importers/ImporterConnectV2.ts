import { requireTablePrefix } from "./importedWpConfig.ts";
import { ImporterGeneric } from "./ImporterGeneric.ts";

/** Lets a site run with what was pulled from Tarnwell. Its files are in their place already. */
export class ImporterConnectV2 extends ImporterGeneric {
  /** Pulls leave this file out. */
  protected override readonly hasForeignConfiguration = false;

  /** Missing when the site keeps its own database. */
  get connectPullSQLPath(): string | undefined {
    return this.importData.sql?.[0];
  }

  /** Call this in a change of the site, which puts everything back after a failure. Its database has to run. */
  override async runExisting(): Promise<void> {
    this.existingSite = true;
    await this.installSite();
    if (this.connectPullSQLPath) await this.upgradeWordPressDB();
  }

  override async importSQL(): Promise<void> {
    if (!this.connectPullSQLPath) return;
    this.services.siteProgress.show(this.site.id, "Importing Database");
    await this.importSQLMysqlSource([this.connectPullSQLPath]);
  }

  override async getTablePrefix(): Promise<string> {
    // The local database may have another one, and with the wrong one WordPress would want to install itself again.
    if (!this.connectPullSQLPath) return await super.getTablePrefix();
    this.tablePrefix = requireTablePrefix(String(this.importData.metadata?.table_prefix));
    return this.tablePrefix;
  }

  override async getOldDomain(): Promise<string> {
    this.oldDomain = this.importData.oldSite?.domain ?? "";
    return this.oldDomain;
  }
}
