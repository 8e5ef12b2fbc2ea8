import { createWriteStream, existsSync } from "node:fs";
import { join } from "node:path";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { ReadableStream } from "node:stream/web";
import { coerce, gt } from "semver";
import { endpoints } from "../../../shared/constants/endpoints.ts";
import { siteDatabaseAccess } from "../../../shared/constants/siteRecords.ts";
import { getSafePath } from "../../../shared/helpers/getSafePath.ts";
import { HooksMain } from "../../../shared/hooks/HooksMain.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";
import { putInPlace, removeUnfinished } from "../../../node/files/putInPlace.ts";
import { replaceInFileAsync } from "../../../node/files/replaceInFile.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { UserData } from "../../platform/app/UserData.ts";
import { requireHttps } from "../../platform/downloads/DownloaderQueue.ts";
import { failWhenQuiet } from "../../platform/downloads/failWhenQuiet.ts";
import type { HttpGateway } from "../../platform/http/HttpGateway.ts";
import { getServiceContainer } from "../../platform/serviceContainer/getServiceContainer.ts";
import { env } from "../../platform/env.ts";
import { editWpConfig } from "./editWpConfig.ts";
import { getLatestVersion, type WordPressRelease } from "./getLatestVersion.ts";
import { helperWpCli as wpCli } from "./helperWpCli.ts";
import { checkRelease, unpackRelease } from "./unpackRelease.ts";
import { encodeBase64, WpAdminPasswordSetter } from "./WpAdminPasswordSetter.ts";
import { findResource } from "../../../node/findResource.ts";
import {
  addDatabaseDefinitions,
  addEnvironmentType,
  addMultiSiteDefinitions,
  type MultiSiteInfo,
} from "./wpConfigEdits.ts";
import type { SitesFloor } from "../SitesFloor.ts";

interface WpCredentials {
  adminUsername: string;
  adminPassword: string;
  adminEmail: string;
}

const logger = orvelLogger.child({ thread: "main", class: "WordPressInstaller" });

/** Of downloads that the end of an earlier run has cut short. Once, before this run has any. */
let leftoversRemoval: Promise<void> | undefined;

/** WordPress would ask the new site over HTTP whether addresses can have names, and nobody knows its domain yet. */
const permalinksCall = "wp_install_maybe_enable_pretty_permalinks();";
const permalinksBlock = `// THIS SECTION SHOULD NOT BE HERE. If you see this, installation likely failed.
		global $wp_rewrite;
		$wp_rewrite->set_permalink_structure( '/%postname%/' );
		$wp_rewrite->flush_rules( true );
		// End Orvel Install Injection`;

/** Puts WordPress into one site. */
export class WordPressInstaller {
  readonly site: Site;
  readonly httpGateway: Pick<HttpGateway, "jsonRequest" | "request">;
  readonly wpCredentials: WpCredentials | null;
  readonly siteLanguage: string;
  /** Releases that were downloaded once. */
  readonly cachedWpPath = getSafePath(join(processContext.shellPaths!.userDataPath, "cached-wordpress"));
  readonly includedWPPath = findResource("wordpress.tar.gz");
  latestOfflineWpVersion: string | null;
  /** After this time without a byte a download has failed. New sites wait for it, and an older release is there. */
  patienceMs = 30_000;
  /** Null stands for the release that ships with the application. */
  selectedWPVersion: string | null;
  #files: Promise<void> | undefined;

  constructor(
    site: Site,
    httpGateway: WordPressInstaller["httpGateway"],
    wpCredentials: WpCredentials | null = null,
    siteLanguage = "en_US",
  ) {
    this.site = site;
    this.httpGateway = httpGateway;
    this.wpCredentials = wpCredentials;
    this.siteLanguage = siteLanguage;
    const { version } = UserData.get<{ version: string | null }>("wordpress-info", { version: null });
    this.latestOfflineWpVersion = version && existsSync(this.#findCached(version, siteLanguage)) ? version : null;
    this.selectedWPVersion = this.latestOfflineWpVersion;
    logger.info("Init WordPressInstaller");
  }

  /** All that a new site needs. Its services have to run. */
  async standardInstall({ includeDefaultContent = false } = {}): Promise<void> {
    logger.info("Starting standardInstall()");
    await this.addFiles({ includeDefaultContent });
    await this.install();
    await this.downloadAndSwitchLanguage(this.siteLanguage);
    await this.#restoreUsername();
    await HooksMain.doActions("wordPressInstaller:standardInstall", this.site);
  }

  /** The first part of the standard installation. It can begin before the site's services run. */
  addFiles({ includeDefaultContent = false } = {}): Promise<void> {
    this.#files ??= this.maybeGetLatestVersion(this.siteLanguage).then(() =>
      this.copy(this.selectedWPVersion, includeDefaultContent, this.siteLanguage),
    );
    return this.#files;
  }

  /** Gets the newest release unless it is here or can't be had. Gives the version that will be used. */
  async maybeGetLatestVersion(language: string): Promise<string> {
    const offlineVersion = this.latestOfflineWpVersion ?? env.includedWpVersion;
    try {
      const latest = await this.checkForLatestVersion(language);
      if (latest.version && isNewer(latest.version, offlineVersion)) {
        await this.download(latest);
        this.latestOfflineWpVersion = latest.version;
        this.selectedWPVersion = latest.version;
        UserData.set("wordpress-info", { version: latest.version });
        return latest.version;
      }
    } catch (error) {
      logger.warn("Error checking for latest version of WordPress", { error });
    }
    return offlineVersion;
  }

  /** Makes sure that a release is here, and selects it. */
  async getVersion(version: string, language = "en_US"): Promise<string> {
    if (version === "latest") return await this.maybeGetLatestVersion(language);
    if (!existsSync(this.#findCached(version, this.siteLanguage))) {
      await this.download({ version, download: `${endpoints.wordpressDownloads}/release/wordpress-${version}.tar.gz` });
    }
    this.selectedWPVersion = version;
    return version;
  }

  checkForLatestVersion(language: string): Promise<WordPressRelease> {
    return getLatestVersion(this.httpGateway, language);
  }

  /** The archive takes its place among the releases when it is whole. */
  async download({ download: url, version }: WordPressRelease): Promise<{ tarballPath: string; version: string }> {
    const tarballPath = this.#findCached(version, this.siteLanguage);
    logger.info("Downloading WordPress", { version, language: this.siteLanguage, url, tarballPath });
    this.#showProgress("Downloading WordPress");
    try {
      await (leftoversRemoval ??= removeUnfinished(this.cachedWpPath).catch((error: unknown) =>
        logger.warn("An unfinished download is left.", { error }),
      ));
      await putInPlace(tarballPath, async (path) => {
        const response = await this.httpGateway.request(url, { timeout: this.patienceMs });
        requireHttps(response.url);
        if (!response.ok || !response.body) throw new Error(`The server answered with status ${response.status}.`);
        const body = Readable.fromWeb(response.body as ReadableStream);
        await pipeline(body, failWhenQuiet(this.patienceMs), createWriteStream(path));
        await checkRelease(path);
      });
    } catch (error) {
      logger.error("Could not download WordPress.", { error });
      throw new Error("cannot-download-or-unzip", { cause: error });
    }
    return { tarballPath, version };
  }

  /** Never replaces a file that the site has. */
  async copy(version = this.selectedWPVersion, includeDefaultContent = false, language = "en_US"): Promise<void> {
    this.#showProgress("Adding WordPress");
    const archive = version ? this.#findCached(version, language) : this.includedWPPath;
    await unpackRelease(archive, this.site.paths.webRoot, { language, includeDefaultContent });
  }

  /** Gives a site that has none its `wp-config.php`. */
  async generateConfig(): Promise<string> {
    if (existsSync(this.#configPath)) {
      logger.info("wp-config.php exists");
      return "wp-config.php exists";
    }
    const { user, database, password } = this.site.mysql!;
    const args = [`--dbuser=${user}`, `--dbname=${database}`, `--dbpass=${password}`, "--skip-check"];
    return await wpCli.run(this.site, ["core", "config", ...args]);
  }

  async addDBInfoToConfig(): Promise<void> {
    logger.info("Writing DB info to wp-config.php");
    await editWpConfig(this.#configPath, addDatabaseDefinitions);
  }

  async addMultiSiteToConfig(multiSiteInfo?: MultiSiteInfo | null): Promise<string | undefined> {
    if (!multiSiteInfo?.multisite) return "site is not multisite";
    logger.info("Writing multisite info to wp-config.php");
    await editWpConfig(this.#configPath, (code) => addMultiSiteDefinitions(code, multiSiteInfo));
    return undefined;
  }

  /** Needs the files of WordPress and a database without its tables. */
  async install(): Promise<void> {
    this.#showProgress("Installing WordPress");
    try {
      logger.info("Configuring wp-config.php");
      await wpCli.run(this.site, [
        "core",
        "config",
        "--skip-check",
        `--dbname=${siteDatabaseAccess.database}`,
        `--dbuser=${siteDatabaseAccess.user}`,
        `--dbpass=${siteDatabaseAccess.password}`,
      ]);
      await editWpConfig(this.#configPath, addEnvironmentType);
      await this.#createTables();
      const { adminUsername, adminPassword } = this.wpCredentials!;
      logger.info("Setting WordPress admin password, deleting Akismet and Hello Dolly, flushing permalinks");
      const finish = new WpAdminPasswordSetter({ wpCli, phpScriptPath: findResource("finish-wp-install.php") });
      await finish.setPassword(this.site, adminUsername, adminPassword);
    } catch (error) {
      sendIPCEvent("updateSiteStatus", this.site.id, "provisioning_error");
      throw error;
    }
  }

  async downloadAndSwitchLanguage(language: string): Promise<void> {
    // WordPress itself is in English.
    if (language === "en_US") return;
    await wpCli.run(this.site, ["language", "core", "install", language]);
    await wpCli.run(this.site, ["site", "switch-language", language]);
  }

  /** Apache finds its rules in a file that this writes. */
  async flushPermalinks(): Promise<void> {
    await wpCli.run(this.site, ["rewrite", "flush", "--hard"]);
  }

  async #createTables(): Promise<void> {
    const { host, multiSite, name, paths } = this.site;
    const { adminUsername, adminEmail } = this.wpCredentials!;
    const upgradeFile = join(paths.webRoot, "wp-admin", "includes", "upgrade.php");
    await replaceInFileAsync(upgradeFile, [[permalinksCall, permalinksBlock]]);
    try {
      await wpCli.run(this.site, [
        "core",
        multiSite ? "multisite-install" : "install",
        `--url=http://${host}`,
        `--title=${name}`,
        `--admin_user=${adminUsername}`,
        `--admin_email=${adminEmail}`,
        ...(multiSite === "ms-subdomain" ? ["--subdomains"] : []),
      ]);
    } finally {
      await replaceInFileAsync(upgradeFile, [[permalinksBlock, permalinksCall]]);
    }
  }

  /** WordPress leaves out or rewrites some letters of a new user's name, but not all of them when they sign in. */
  async #restoreUsername(): Promise<void> {
    const { adminUsername } = this.wpCredentials!;
    if (/^[\w .@-]*$/.test(adminUsername)) return;
    await wpCli.run(this.site, ["eval-file", findResource("set-wp-username.php"), encodeBase64(adminUsername)]);
  }

  get #configPath(): string {
    return join(this.site.paths.webRoot, "wp-config.php");
  }

  #findCached(version: string, language: string): string {
    // Both come from outside and become the name of a file.
    if (!/^[\w.-]+$/.test(version) || !/^\w+$/.test(language)) {
      throw new Error(`There is no WordPress ${version} in the language "${language}".`);
    }
    return join(this.cachedWpPath, `wordpress-${version}-${language.toLowerCase()}.tar.gz`);
  }

  #showProgress(label: string): void {
    getServiceContainer<SitesFloor>().services.siteProgress.show(this.site.id, label);
  }
}

function isNewer(version: string, other: string): boolean {
  // WordPress leaves a last zero away.
  return gt(coerce(version) ?? "0.0.0", coerce(other) ?? "0.0.0");
}
