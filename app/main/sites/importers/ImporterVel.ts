import type { Site } from "../../../shared/models/Site.ts";
import { findSite } from "../registry/findSite.ts";
import type { SiteChange } from "../undo/SiteChanges.ts";
import { requireTablePrefix } from "./importedWpConfig.ts";
import { ImporterGeneric } from "./ImporterGeneric.ts";

/** Gives an existing site the database of its counterpart on Veltrane. */
export class ImporterVel extends ImporterGeneric {
  /** Pulls leave this file out. */
  protected override readonly hasForeignConfiguration = false;

  override async run(): Promise<Site> {
    const { errorHandler, sendIPCEvent, siteChanges, siteData } = this.services;
    const title = "Uh-oh! Unable to import site.";
    this.existingSite = true;
    const { sql } = this.importData;
    try {
      const change: SiteChange = { title, edits: this.site.paths.webRoot, database: true, oldFiles: "delete" };
      await siteChanges.run(this.site, change, async () => {
        if (sql) await this.importSQLMysqlSource(sql);
        await this.installWP();
        await this.getTablePrefix();
        await this.updateWPConfig();
        await this.getOldDomain();
        await this.changeDomain();
      });
    } catch (error) {
      errorHandler.tell({ title, error });
      throw error;
    } finally {
      await this.cleanup();
    }
    sendIPCEvent("importSite:done");
    return findSite(siteData, this.site.id);
  }

  override async getTablePrefix(): Promise<string> {
    const prefix = this.importData.metadata?.table_prefix;
    this.tablePrefix = requireTablePrefix(typeof prefix === "string" && prefix ? prefix : "wp_");
    return this.tablePrefix;
  }
}
