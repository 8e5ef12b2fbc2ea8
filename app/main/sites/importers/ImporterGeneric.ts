import { existsSync } from "node:fs";
import { chmod, constants, copyFile, mkdir, readFile, rename, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { MultiSite } from "../../../shared/constants/siteRecords.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { holds } from "../registry/siteFolders.ts";
import { quoteName } from "../siteDatabase/quoteSql.ts";
import type { SiteChange } from "../undo/SiteChanges.ts";
import { readDatabaseDefinitions } from "../wordpress/readDatabaseDefinitions.ts";
import { editWpConfig } from "../wordpress/editWpConfig.ts";
import { addDefinitions } from "../wordpress/wpConfigEdits.ts";
import { setWpConfigEnvironmentType } from "../wordpress/setWpConfigEnvironmentType.ts";
import { findUnpacked } from "./archives/findUnpacked.ts";
import { removeForeignLinks } from "./archives/removeForeignLinks.ts";
import {
  leaveOutOldPlaces,
  readDefinitions,
  readMultiSite,
  setTablePrefix,
  useOwnDatabase,
} from "./importedWpConfig.ts";
import { Importer } from "./Importer.ts";
import { ImportInstallSiteError } from "./importErrors.ts";
import { hasFolder } from "./moveToOwnDomain.ts";

/** For archives with a WordPress folder and its dumps, whoever has made them. */
export class ImporterGeneric extends Importer {
  /** Whether `wp-config.php` was on another server, whose places it may name. */
  protected readonly hasForeignConfiguration: boolean = true;
  /** Whether the archive had none, or none that works. */
  #hasNewConfiguration = false;
  /** Of the configuration that came with the archive, if a new one has taken its place. */
  #oldDefinitions = new Map<string, string>();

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
    const { sendIPCEvent, siteChanges, siteProcessManager, siteQueue } = this.services;
    const { sql, webRoot } = this.site.paths;
    const title = "Uh-oh! Unable to import site.";
    const change: SiteChange = { title, replaces: [webRoot, sql], database: true, oldFiles: "trash" };
    this.existingSite = true;
    await siteQueue.run(this.site.id, async () => {
      try {
        if (siteProcessManager.getSiteStatus(this.site) !== "running") await siteProcessManager.start(this.site);
        await siteChanges.prepare(this.site, async (folder) => {
          this.originPath = folder;
          await this.extract();
          await siteChanges.run(this.site, change, async () => {
            await this.moveFiles();
            await this.removeJunk();
            await this.installSite();
            await this.upgradeWordPressDB();
          });
        });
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
    const allDumps = await Promise.all(sql.map(find));
    const dumps = await chooseDumps(allDumps, source);
    await this.clearPlaces([webRoot, sqlFolder]);
    await mkdir(sqlFolder, { recursive: true });
    for (const dump of dumps) {
      const place = findFreePlace(sqlFolder, basename(dump));
      // Plugins have such files too, and keep them.
      if (source && holds(join(source, "wp-content"), dump)) await copyFile(dump, place, constants.COPYFILE_FICLONE);
      else await rename(dump, place);
    }
    // Beside WordPress anybody could fetch them.
    for (const dump of allDumps) if (dirname(dump) === source) await rm(dump, { force: true });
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
    this.#hasNewConfiguration = !existsSync(wpConfig);
    if (this.#hasNewConfiguration) return;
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
    await editWpConfig(path, (code) => {
      const own = setTablePrefix(useOwnDatabase(code), this.tablePrefix ?? "wp_");
      if (!this.hasForeignConfiguration) return own;
      return leaveOutOldPlaces(addDefinitions(own, this.#oldDefinitions), (folder) => hasFolder(this.site, folder));
    });
    await setWpConfigEnvironmentType(this.site);
    this.logger.info("Updated wp-config.php.");
    if (this.#hasNewConfiguration) await this.#restoreNetwork();
  }

  /** The database of a network doesn't make it one: its configuration has to say so, and its web server. */
  async #restoreNetwork(): Promise<void> {
    const { siteData, siteDatabase, siteProcessManager } = this.services;
    const [site, blogs, sitemeta] = ["site", "blogs", "sitemeta"].map((name) =>
      quoteName(`${this.tablePrefix}${name}`),
    );
    const query = `SELECT s.id, b.blog_id, s.domain, s.path,
      (SELECT MAX(meta_value) FROM ${sitemeta} WHERE meta_key = 'subdomain_install')
      FROM ${site} s JOIN ${blogs} b ON b.site_id = s.id AND b.domain = s.domain AND b.path = s.path LIMIT 1`;
    // Other sites don't have these tables.
    const row = await siteDatabase.runQuery(this.site, query).catch(() => "");
    if (!row) return;
    const [siteID, blogID, domain, path, subdomains] = row.split("\t");
    const isSubdomain = subdomains === "1";
    await this.wpInstaller!.addMultiSiteToConfig({
      multisite: true,
      subdomains: isSubdomain,
      siteID: Number(siteID),
      blogID: Number(blogID),
      ...(domain && { domain }),
      ...(path && { path }),
    });
    this.site.multiSite = isSubdomain ? MultiSite.Subdomain : MultiSite.Subdir;
    siteData.updateSite(this.site.id, { multiSite: this.site.multiSite });
    await siteProcessManager.startQuietly(this.site, false);
  }

  override async removeCoreWpFiles(): Promise<void> {
    const code = await readFile(join(this.site.paths.webRoot, "wp-config.php"), "utf8").catch(() => "");
    this.#oldDefinitions = readDefinitions(code);
    await super.removeCoreWpFiles();
    this.#hasNewConfiguration = true;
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

/**
 * Archives of a whole server hold the dumps of other sites too: the configuration names the right one. Those in the
 * content are older ones that a plugin has kept, or belong to plugins.
 */
async function chooseDumps(dumps: string[], source: string | undefined): Promise<string[]> {
  if (!source) return dumps;
  const code = await readFile(join(source, "wp-config.php"), "utf8").catch(() => "");
  const { DB_NAME } = readDatabaseDefinitions(code);
  const findOutside = (...folders: string[]) =>
    dumps.filter((dump) => !folders.some((folder) => holds(join(source, folder), dump)));
  const findNamed = (files: string[]) => files.filter((file) => basename(file) === `${DB_NAME}.sql`);
  const dumpsOutside = findOutside("wp-content");
  const choices = [
    findNamed(dumpsOutside),
    findNamed(dumps),
    dumpsOutside,
    findOutside("wp-content/plugins", "wp-content/themes"),
  ];
  return choices.find((choice) => choice.length > 0) ?? dumps;
}

/** Dumps of different folders may have the same name. */
function findFreePlace(folder: string, name: string): string {
  for (let number = 1; ; number++) {
    const path = join(folder, number === 1 ? name : name.replace(/(?=\.sql$)/, `-${number}`));
    if (!existsSync(path)) return path;
  }
}
