import { existsSync } from "node:fs";
import { chmod, constants, copyFile, mkdir, readFile, rename } from "node:fs/promises";
import { basename, join } from "node:path";
import { MultiSite } from "../../../../shared/constants/siteRecords.ts";
import type { Site } from "../../../../shared/models/Site.ts";
import { holds } from "../../../sites/registry/siteFolders.ts";
import { quoteName } from "../../../sites/siteDatabase/quoteSql.ts";
import { editWpConfig } from "../../../sites/wordpress/editWpConfig.ts";
import { setWpConfigEnvironmentType } from "../../../sites/wordpress/setWpConfigEnvironmentType.ts";
import { findUnpacked } from "../archives/findUnpacked.ts";
import { removeForeignLinks } from "../archives/removeForeignLinks.ts";
import { leaveOutAddresses, readMultiSite, setTablePrefix, useOwnDatabase } from "./importedWpConfig.ts";
import { Importer } from "./Importer.ts";
import { ImportInstallSiteError } from "./importErrors.ts";

/** For archives with a WordPress folder and its dumps, whoever has made them. */
export class ImporterGeneric extends Importer {
  async run(): Promise<Site> {
    return await this.createSite(async () => {
      await this.runSteps({
        archive: () => this.extract(),
        files: () => this.moveFiles(),
        junk: () => this.removeJunk(),
        servers: () => this.provision(),
      });
      try {
        await this.installSite();
      } catch (error) {
        if (!(error instanceof ImportInstallSiteError)) throw error;
        await this.fixWpInstallation();
      }
    });
  }

  /** The content of another site takes the place of this one's. */
  async runExisting(): Promise<void> {
    const { sendIPCEvent, siteProcessManager, siteQueue } = this.services;
    this.existingSite = true;
    await siteQueue.run(this.site.id, async () => {
      try {
        if (siteProcessManager.getSiteStatus(this.site) !== "running") await siteProcessManager.start(this.site);
        await this.extract();
        await this.moveFiles();
        await this.removeJunk();
        await this.keepDatabase(() => this.installSite());
        await this.upgradeWordPressDB();
        await this.trashOldContent();
      } catch (error) {
        await this.putBackOldContent();
        throw error;
      } finally {
        await this.cleanup();
      }
    });
    sendIPCEvent("sitePulled", this.site);
    sendIPCEvent("refreshSiteVersions");
  }

  async moveFiles(): Promise<void> {
    const { fileDir, sql = [] } = this.importData;
    const { sql: sqlFolder, webRoot } = this.site.paths;
    const find = (name: string) => findUnpacked(this.originPath!, name);
    const source = fileDir === undefined ? undefined : await find(fileDir);
    const dumps = await Promise.all(sql.map(find));
    await this.clearPlaces([webRoot, sqlFolder]);
    await mkdir(sqlFolder, { recursive: true });
    for (const dump of dumps) {
      const place = findFreePlace(sqlFolder, basename(dump));
      // Plugins have such files too, and keep them.
      if (source && holds(source, dump)) await copyFile(dump, place, constants.COPYFILE_FICLONE);
      else await rename(dump, place);
    }
    if (source) await this.placeWordPress(source);
  }

  /** From here on, the site's configuration names no database of another server. */
  protected async placeWordPress(source: string): Promise<void> {
    const { siteData } = this.services;
    const { webRoot } = this.site.paths;
    await this.place(source, webRoot);
    // Until now nobody else could look into it.
    await chmod(webRoot, 0o755);
    await removeForeignLinks(webRoot);
    const wpConfig = join(webRoot, "wp-config.php");
    if (!existsSync(wpConfig)) return;
    const multiSite = readMultiSite(await editWpConfig(wpConfig, useOwnDatabase));
    if (multiSite === MultiSite.No || this.site.multiSite) return;
    this.site.multiSite = multiSite;
    siteData.updateSite(this.site.id, { multiSite });
  }

  async updateWPConfig(): Promise<void> {
    const path = join(this.site.paths.webRoot, "wp-config.php");
    if (!(await readFile(path, "utf8").catch(() => ""))) {
      this.logger.warn("wp-config.php does not exist. Can't update DB info.");
      throw new Error("wp-config-does-not-exist");
    }
    await editWpConfig(path, (code) =>
      leaveOutAddresses(setTablePrefix(useOwnDatabase(code), this.tablePrefix ?? "wp_")),
    );
    await setWpConfigEnvironmentType(this.site);
    this.logger.info("Updated wp-config.php.");
  }

  override async getOldDomain(): Promise<string> {
    const table = quoteName(`${this.tablePrefix}options`);
    const address = await this.services.siteDatabase.runQuery(
      this.site,
      `SELECT option_value FROM ${table} WHERE option_name = 'siteurl'`,
    );
    this.oldDomain = new URL(address.trim()).host;
    return this.oldDomain;
  }
}

/** Dumps of different folders may have the same name. */
function findFreePlace(folder: string, name: string): string {
  for (let number = 1; ; number++) {
    const path = join(folder, number === 1 ? name : name.replace(/(?=\.sql$)/, `-${number}`));
    if (!existsSync(path)) return path;
  }
}
