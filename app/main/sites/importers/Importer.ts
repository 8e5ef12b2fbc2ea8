import { existsSync } from "node:fs";
import { chmod, mkdir, mkdtemp, readdir, readFile, rm, rmdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { readSettings } from "../../../shared/constants/settings.ts";
import { siteDatabaseAccess } from "../../../shared/constants/siteRecords.ts";
import { formatHomePath } from "../../../shared/helpers/formatHomePath.ts";
import { VuzererorServiceSharedUtils } from "../../../shared/helpers/VuzererorServiceSharedUtils.ts";
import { HooksMain } from "../../../shared/hooks/HooksMain.ts";
import type { Logger } from "../../../shared/logging.ts";
import { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { ImportData } from "../../../shared/types/ImportSiteSettings.ts";
import { moveOnto } from "../../../node/files/putInPlace.ts";
import { Phases } from "../../../node/Phases.ts";
import { runWorker } from "../../platform/workers/runWorker.ts";
import { findOldFiles, keepOldFiles, type OldFiles } from "../undo/oldFiles.ts";
import { checkNewSite } from "../registry/checkNewSite.ts";
import { findSite } from "../registry/findSite.ts";
import { holds, toRealPath } from "../registry/siteFolders.ts";
import { listMissingPlaces } from "../newSites/listMissingPlaces.ts";
import { makeSite } from "../newSites/makeSite.ts";
import { WordPressInstaller } from "../wordpress/WordPressInstaller.ts";
import { DumpImport } from "./DumpImport.ts";
import { finishUnlessCancelled } from "./finishUnlessCancelled.ts";
import { moveToOwnDomain } from "./moveToOwnDomain.ts";
import { ImportExtractionError, ImportInstallSiteError, ImportProvisionError } from "./importErrors.ts";
import type { ImporterServices, ImporterSettings } from "./importers.ts";
import { serverFiles } from "./serverFiles.ts";
import type { UnpackJob, UnpackResult } from "./archives/unpackArchiveWorker.ts";
import { WordPressUtils } from "./WordPressUtils.ts";

export const userFacingExtractErrorMessage =
  "Errors while extracting archive. Please review the Orvel Log for more details.";
export const userFacingProvisionErrorMessage =
  "Errors while provisioning site. Please review the Orvel Log for more details";

const workerPath = fileURLToPath(new URL("./archives/unpackArchiveWorker.ts", import.meta.url));

/** Turns an archive into a site. The subclasses know the kinds of archives. */
export abstract class Importer {
  readonly services: ImporterServices;
  readonly logger: Logger;
  readonly archivePath: string;
  readonly importData: ImportData;
  site: Site;
  /** The folder into which the archive is unpacked. It lies in the site's folder, so that nothing has to be copied. */
  originPath: string | null = null;
  oldDomain: string | null = null;
  tablePrefix: string | null = null;
  existingSite = false;
  wpInstaller: WordPressInstaller | undefined;
  readonly #cancellation = new AbortController();
  /** What was missing in the site's folder when the import began. */
  #newPlaces: string[] = [];
  /** What people had where the import puts its files. Missing when it has a folder of its own. */
  #oldFiles: OldFiles | undefined;
  /** Of the WordPress that came with the archive, if it had to go. */
  #oldRelease: string | undefined;
  #hasNewWordPress = false;

  constructor(services: ImporterServices, { site, archivePath, importData }: ImporterSettings) {
    // Callers outside this application's own code may leave it out.
    if (!(importData as ImportData | undefined)) throw new Error("importData is required");
    this.services = services;
    this.logger = services.orvelLogger.child({ thread: "main", class: this.constructor.name });
    this.archivePath = archivePath;
    this.importData = importData;
    this.site = new Site({ ...site, path: formatHomePath(site.path ?? "") });
  }

  abstract run(): Promise<Site>;
  /** Puts the unpacked files into the site's folder. */
  abstract moveFiles(): Promise<void>;
  /** Makes `wp-config.php` lead to the site's own database. */
  abstract updateWPConfig(): Promise<void>;

  get cancelled(): boolean {
    return this.#cancellation.signal.aborted;
  }

  /** The import ends as soon as it can, and takes back what it has done. */
  cancel(): void {
    this.#cancellation.abort();
  }

  /** Runs the steps that make a new site. After a failure, or when it was cancelled, nothing of the site is left. */
  protected async createSite(steps: () => Promise<void>): Promise<Site> {
    const { analyticsV2 } = this.services;
    try {
      const site = await makeSite(this.services, {
        createRecord: (id) => (this.site = this.#createRecord(id)),
        fill: async (_site, newPlaces) => {
          this.#newPlaces = newPlaces;
          await this.#whileCancellable(steps);
          await this.cleanup();
        },
        isCopy: true,
        onRemoved: () => analyticsV2.trackEvent("v2_site_new_cancel_flow", { flow: "import" }),
      });
      // Only now nothing could want it back any more.
      await this.#trashOldFiles();
      analyticsV2.trackEvent("v2_site_new_start_flow", { flow: "import" });
      return site;
    } catch (error) {
      // A step that was cut short fails in its own way.
      if (!this.cancelled) throw error;
      this.site.customOptions = { cancelled: true };
      return this.site;
    }
  }

  async #whileCancellable(steps: () => Promise<void>): Promise<void> {
    const { desktopShell, siteProgress } = this.services;
    const { id } = this.site;
    const cancelChannel = getCancelChannel(id);
    desktopShell.messages.on(cancelChannel, () => this.cancel());
    const endOffer = siteProgress.offerCancel(id, createCancelButton(id));
    try {
      await steps();
      this.checkCancelled();
    } finally {
      desktopShell.messages.removeAllListeners(cancelChannel);
      endOffer();
    }
  }

  /** One after the other, as long as nobody cancels the import. The names get into the log. */
  protected async runSteps(steps: Record<string, () => unknown>): Promise<void> {
    const phases = new Phases(performance.now());
    for (const [name, step] of Object.entries(steps)) {
      this.checkCancelled();
      await step();
      phases.done(name);
    }
    this.logger.info(`Steps of an import: ${phases.toString()}`, { siteId: this.site.id });
  }

  protected checkCancelled(): void {
    if (this.cancelled) throw new Error("The import was cancelled.");
  }

  #createRecord(id: string): Site {
    const { siteData, userData } = this.services;
    const { name, path, domain } = this.site;
    if (!name) throw new Error("missing-site-name");
    if (!path) throw new Error("missing-site-path");
    if (!domain) throw new Error("missing-site-domain");
    checkNewSite({ siteName: name, siteDomain: domain, sitePath: path }, Object.values(siteData.getSites()));
    const sitesFolder = formatHomePath(readSettings(userData, "new-site-defaults").sitesPath);
    if (holds(toRealPath(path), toRealPath(sitesFolder))) {
      throw new Error(`A site needs a folder of its own. The path "${path}" is for all of them.`);
    }
    const { phpVersion, database, webServer, tarnwellConnect: _, ...record } = this.site.toJSON();
    return new Site({
      ...record,
      id,
      workspace: null,
      mysql: { ...siteDatabaseAccess },
      ports: {},
      hostConnections: null,
      orvelVersion: processContext.orvelVersion,
      // Add-ons may choose by the site's other settings, as for a new site.
      services: VuzererorServiceSharedUtils.getOrvelSiteServices({
        ...record,
        ...(phpVersion && { phpVersion }),
        ...(database && { database }),
        ...(webServer && { webServer }),
      }),
    });
  }

  /** Unpacks the archive beside what is in the site's folder. */
  async extract(): Promise<void> {
    const { siteProgress } = this.services;
    const { id, longPath } = this.site;
    const message = { label: "Extracting import", ...createCancelButton(id) };
    siteProgress.show(id, { ...message, stripes: true });
    const fail = (text: string, originalError: unknown): never => {
      throw new ImportExtractionError(text, { archivePath: this.archivePath, originalError });
    };
    let missingBytes: number | undefined;
    try {
      const folder = await this.createOrigin();
      const job: UnpackJob = { archivePath: this.archivePath, folder, siteId: id, message };
      ({ missingBytes } = await runWorker<UnpackResult>(workerPath, job, {}, this.#cancellation.signal));
    } catch (error) {
      this.checkCancelled();
      this.logger.error("The archive could not be unpacked.", { error });
      fail(userFacingExtractErrorMessage, error);
    }
    if (missingBytes !== undefined) fail(describeMissingSpace(missingBytes, longPath), undefined);
    // Its first start won't do it: it takes the rights of an exported dump for a sign that people have opened the folder.
    if (this.existingSite) return;
    await chmod(longPath, 0o700).catch((error: unknown) =>
      // Some external drives have no rights.
      this.logger.warn("Other users of this machine may be able to read the site.", { error }),
    );
  }

  /** Gives the folder for what the site brings along, until all of it can get to its place. */
  protected async createOrigin(): Promise<string> {
    const { longPath } = this.site;
    await mkdir(longPath, { recursive: true, mode: 0o700 });
    this.originPath ??= await mkdtemp(join(longPath, ".import-"));
    // In people's own folder, nothing else is new yet.
    if (!this.existingSite && !this.#newPlaces.includes(longPath)) {
      this.services.unfinishedSites.noteNewPlaces(this.site, [this.originPath]);
    }
    return this.originPath;
  }

  /**
   * Makes room for what the archive brings. Files that people had there go to the trash when the import is done, all of
   * them in one folder, and come back if it fails or is cut short. Never touches anything in a folder that the import
   * itself has created, or in that of an existing site, whose old files are away already.
   */
  protected async clearPlaces(paths: string[]): Promise<void> {
    const { longPath } = this.site;
    if (this.existingSite || this.#newPlaces.includes(longPath)) return;
    const wanted = paths.filter((path) => path !== this.originPath);
    const oldFiles = findOldFiles(longPath, [...listMissingPlaces(this.site), ...wanted]);
    if (this.originPath) oldFiles.places.push({ path: this.originPath });
    this.services.unfinishedSites.noteOldFiles(this.site, oldFiles);
    this.#oldFiles = oldFiles;
    await keepOldFiles(oldFiles, false);
  }

  /** Never fails, because the site is done by then. */
  async #trashOldFiles(): Promise<void> {
    if (!this.#oldFiles) return;
    const { folder, places } = this.#oldFiles;
    const hasContent = places.some(({ keptPath }) => keptPath);
    const removal = hasContent ? this.services.desktopShell.desktop.trashItem(folder) : rmdir(folder);
    await removal.catch((error: unknown) =>
      this.services.errorHandler.tell({
        title: "Uh-oh! Unable to trash files.",
        text: `What was in the site's folder before the import is still in ${folder}.`,
        error,
      }),
    );
  }

  /** Moves a file or folder of the archive to its place, where nothing else is any more. */
  protected async place(source: string, target: string): Promise<void> {
    await mkdir(dirname(target), { recursive: true });
    await moveOnto(source, target);
  }

  async removeJunk(): Promise<void> {
    const { webRoot } = this.site.paths;
    await Promise.all(serverFiles.map((path) => rm(join(webRoot, path), { recursive: true, force: true })));
  }

  async provision(): Promise<void> {
    const { router, siteData, siteProgress, siteProvisioner } = this.services;
    siteProgress.show(this.site.id, "Provisioning Site");
    try {
      await siteProvisioner.startNewSite(this.site, [], { mayReplaceTemplates: true });
      this.site = findSite(siteData, this.site.id);
      await router.restart();
    } catch (error) {
      this.logger.error("The site could not be provisioned.", { error });
      throw new ImportProvisionError(userFacingProvisionErrorMessage, { originalError: error });
    }
  }

  /** Completes the WordPress that came with the archive, or adds one to its content. */
  async installWP(): Promise<void> {
    const { httpGateway, siteProgress } = this.services;
    const { multiSiteInfo } = this.importData;
    siteProgress.show(this.site.id, "Configuring WordPress");
    const installer = new WordPressInstaller(this.site, httpGateway);
    this.wpInstaller = installer;
    if (existsSync(join(this.site.paths.webRoot, "wp-includes"))) {
      this.logger.info("WordPress already exists in the site path. Skipping installation.");
      await installer.generateConfig();
      await installer.addMultiSiteToConfig(multiSiteInfo);
      await installer.addDBInfoToConfig();
      await HooksMain.doActions("wordPressInstaller:import:includesWP", this.site);
      return;
    }
    try {
      await this.#getRelease(installer);
      await installer.copy();
      this.#hasNewWordPress = true;
      await installer.generateConfig();
      await installer.addDBInfoToConfig();
      await installer.addMultiSiteToConfig(multiSiteInfo);
      await HooksMain.doActions("wordPressInstaller:import", this.site);
    } catch (error) {
      this.logger.error("Error importing:", { error });
      throw error;
    }
  }

  /** Without a network, or for a release that nobody offers, another one does. */
  async #getRelease(installer: WordPressInstaller): Promise<void> {
    const wanted = this.importData.wpVersion || this.#oldRelease || "latest";
    const found = await installer.getVersion(wanted).catch(() => installer.getVersion("latest"));
    if (wanted === "latest" || found === wanted) return;
    this.services.sendIPCEvent("showSiteBanner", {
      siteID: this.site.id,
      id: "another-wordpress-release",
      title: "Heads-up!",
      message: `This site had WordPress ${wanted}, which can't be downloaded right now. It runs on WordPress ${found} instead.`,
      variant: "warning",
    });
  }

  async upgradeWordPressDB(): Promise<void> {
    await this.services.wpCli.run(this.site, ["core", "update-db"]);
  }

  async cleanup(): Promise<void> {
    if (!this.originPath) return;
    this.logger.info(`Removing ${this.originPath}`);
    await rm(this.originPath, { recursive: true, force: true, maxRetries: 5 }).catch((error: unknown) =>
      this.logger.warn("What is left of the archive could not be removed.", { error }),
    );
  }

  /** Where several WordPress sites share the database, the configuration tells which one it is. */
  async getTablePrefix(): Promise<string> {
    const { siteDatabase } = this.services;
    await siteDatabase.waitForDB(this.site);
    const prefixes = (await siteDatabase.getTablePrefix(this.site, true, true)) as string[];
    const configured = await siteDatabase.getTablePrefix(this.site);
    this.tablePrefix = prefixes.includes(configured) ? configured : (prefixes[0] ?? "");
    return this.tablePrefix;
  }

  /** Add-ons still see the site as it was. */
  async changeDomain(): Promise<void> {
    await HooksMain.doActions("importSiteChangeDomain", this.site);
    await moveToOwnDomain(this.services, this.site, this.existingSite);
  }

  async getOldDomain(): Promise<string | null> {
    this.oldDomain = this.importData.oldSite?.domain ?? null;
    return this.oldDomain;
  }

  async installSite(): Promise<void> {
    await this.#installSite(() => this.#moveToDomain());
  }

  async #installSite(moveToDomain: () => Promise<void>): Promise<void> {
    try {
      await this.runSteps({
        WordPress: () => this.installWP(),
        database: () => this.importSQL(),
        prefix: () => this.getTablePrefix(),
        configuration: () => this.updateWPConfig(),
        address: () => this.getOldDomain(),
        domain: moveToDomain,
        // Until its tables are those of this release, the dashboard asks for an update instead of opening.
        upgrade: () => (this.#hasNewWordPress ? this.upgradeWordPressDB() : undefined),
      });
    } catch (error) {
      if (this.cancelled) throw error;
      this.logger.error("Couldn't install Site", { error });
      throw new ImportInstallSiteError("Couldn't install Site", { originalError: error });
    }
  }

  async #moveToDomain(): Promise<void> {
    const stopServers = () => this.services.siteProcessManager.stop(this.site, {});
    await finishUnlessCancelled(this.changeDomain(), this.siteSignal, stopServers);
  }

  /** Even at its old domain, the site works. Its next start tries once more to move it. */
  protected async tryToMoveToDomain(): Promise<void> {
    try {
      await this.#moveToDomain();
    } catch (error) {
      this.checkCancelled();
      this.logger.warn("Unable to update site domain", { error });
      this.services.sendIPCEvent("showSiteBanner", {
        siteID: this.site.id,
        id: "unable-to-change-domain",
        title: "Heads-up!",
        message: "We ran into an issue when changing the Orvel site domain. See logs for more details.",
        variant: "neutral",
      });
    }
  }

  async importSQL(): Promise<void> {
    this.services.siteProgress.show(this.site.id, "Importing Database");
    await this.importSQLMysqlSource();
  }

  /** Replaces the database by what these files hold, or else all in the site's folder for them. */
  async importSQLMysqlSource(sqlFiles?: string[]): Promise<void> {
    const { logger, site } = this;
    const dumpImport = new DumpImport(this.services, { logger, site, signal: this.siteSignal });
    await dumpImport.run(sqlFiles ?? (await this.listSQLFiles()));
  }

  /** An existing site goes on, whether somebody cancels or not. */
  protected get siteSignal(): AbortSignal | undefined {
    return this.existingSite ? undefined : this.#cancellation.signal;
  }

  protected async listSQLFiles(): Promise<string[]> {
    const { sql } = this.site.paths;
    const names = await readdir(sql).catch(() => []);
    const files = names.filter((name) => name.endsWith(".sql") && !name.startsWith("."));
    this.logger.info(`Found ${files.length} SQL files to import`);
    return files.map((name) => join(sql, name));
  }

  /** Exchanges the WordPress that came along, and its configuration, for new ones. Themes, plugins and uploads stay. */
  async fixWpInstallation(): Promise<void> {
    const message = "Imported site is a broken import. Attempting to repair the WordPress installation";
    this.logger.warn(message);
    this.services.sendIPCEvent("showToast", { toastTrigger: "import", toastType: "error", message });
    await this.runSteps({
      removal: () => this.removeCoreWpFiles(),
      junk: () => this.removeJunk(),
      installation: () => this.#installSite(() => this.tryToMoveToDomain()),
    });
  }

  async removeCoreWpFiles(): Promise<void> {
    const { webRoot } = this.site.paths;
    this.logger.info("Removing core files in the imported Wordpress files");
    const code = await readFile(join(webRoot, "wp-includes", "version.php"), "utf8").catch(() => "");
    this.#oldRelease = /^\$wp_version\s*=\s*'([\w.-]+)'/m.exec(code)?.[1];
    try {
      for (const name of await readdir(webRoot)) {
        if (name === "wp-content" || !WordPressUtils.isWordPressCoreFile(name)) continue;
        await rm(join(webRoot, name), { recursive: true, force: true });
      }
    } catch (error) {
      this.logger.error(`Failed to delete contents in '${webRoot}':`, { error });
      throw error;
    }
  }
}

const getCancelChannel = (siteId: string): string => `Importer.${siteId}.cancel`;

const createCancelButton = (siteId: string) => ({
  showCancel: true,
  cancelText: "Cancel import",
  onCancelIPCEvent: getCancelChannel(siteId),
});

function describeMissingSpace(bytes: number, folder: string): string {
  if (bytes === 0) return `There is not enough space on the disk to unpack the archive to ${folder}.`;
  const megabytes = Math.max(1, Math.ceil(bytes / 1_000_000));
  const amount = megabytes < 1000 ? `${megabytes} MB` : `${(megabytes / 1000).toFixed(1)} GB`;
  return `There is not enough space on the disk. To unpack the archive to ${folder}, ${amount} more are needed.`;
}
