import { mkdir, readdir, rename } from "node:fs/promises";
import { dirname, join } from "node:path";
import { findUnpacked } from "./archives/findUnpacked.ts";
import { requireTablePrefix } from "./importedWpConfig.ts";
import { ImporterGeneric } from "./ImporterGeneric.ts";

/** The whole archive is the WordPress folder. The dumps lie in it, beside the file that describes the backup. */
export class ImporterBackupBuddy extends ImporterGeneric {
  override async moveFiles(): Promise<void> {
    const { sql, webRoot } = this.site.paths;
    const folder = await findUnpacked(this.originPath!, dirname(String(this.importData.metadata?.dat_path)));
    await this.clearPlaces([webRoot, sql]);
    await mkdir(sql, { recursive: true });
    for (const name of await readdir(folder)) {
      if (name.endsWith(".sql")) await rename(join(folder, name), join(sql, name));
    }
    await this.placeWordPress(this.originPath!);
  }

  override async getTablePrefix(): Promise<string> {
    const prefix = this.importData.metadata?.db_prefix;
    if (typeof prefix !== "string" || !prefix) return await super.getTablePrefix();
    this.tablePrefix = requireTablePrefix(prefix);
    return prefix;
  }
}
