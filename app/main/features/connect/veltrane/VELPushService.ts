import { stat } from "node:fs/promises";
import { join } from "node:path";
import type { Site } from "../../../../shared/models/Site.ts";
import type { ConnectArgs } from "../../../../shared/types/ConnectArgs.ts";
import { createShortId } from "../../../../node/createShortId.ts";
import { createPattern } from "../../../sites/addresses/addressForms.ts";
import { findAddresses } from "../../../sites/addresses/findAddresses.ts";
import { findSite } from "../../../sites/registry/findSite.ts";
import { dumpForHosting } from "../dumpForHosting.ts";
import { listHosts } from "../listHosts.ts";
import { requireContent } from "../requireContent.ts";
import { requirePlainPrefix } from "../requirePlainPrefix.ts";
import { getTransferFile } from "./databaseCommands.ts";
import { emptyCaches } from "./emptyCaches.ts";
import type { InstallArgs } from "./findInstall.ts";
import { InstallDatabase, type Replacement, ReplacementError } from "./InstallDatabase.ts";
import { requireHost } from "./installNames.ts";
import { PushRecord } from "./PushRecord.ts";
import { VELTransferService } from "./VELTransferService.ts";

const minuteMs = 60_000;

/** Brings the files and the database of a local site to an environment on Veltrane. */
export class VELPushService extends VELTransferService {
  /** After a shorter time, an environment needs no further backup before a push. */
  static readonly BACKUP_LIMIT_MS_PROD = 120 * minuteMs;
  static readonly BACKUP_LIMIT_MS_OTHER = 480 * minuteMs;
  /** When the latest backup of each environment was made, by their ids. */
  static readonly _backupInstallTimestamps = new Map<string, number>();
  /** Those that the platform is making, by the ids of the environments: it goes on with them when a push is cancelled. */
  static readonly #backups = new Map<string, Promise<void>>();
  override readonly direction = "push";

  override listen(): void {
    this.services.addIpcAsyncListener("velPushService:push", (connectArgs) => this.push(connectArgs));
  }

  /** Answers whether it has worked. If not, people have been told, also what has become of the environment. */
  async push(connectArgs: ConnectArgs): Promise<boolean> {
    let record: PushRecord | undefined;
    const describeOutcome = () => record?.describe() ?? "Nothing has been pushed.";
    return await this.transfer(connectArgs, { status: "pushing_v2", describeOutcome }, async (transfer, install) => {
      const { environment, localSiteId: siteId, veltraneInstallId, veltraneInstallName: installName } = install;
      const newRecord = new PushRecord(this.services, { siteId, installId: veltraneInstallId, installName });
      record = newRecord;
      if (!environment) throw new Error("environment is undefined");
      await this.#checkNames(install);
      const backup = this._maybeCreateBackup({ environment, veltraneInstallId, siteId });
      await transfer.cancellation.unlessCancelled(backup);
      await this.takeTurn(transfer, install, () => this.#pushContent(install, newRecord));
      return `${findSite(this.services.siteData, siteId).name} has been pushed to Veltrane.`;
    });
  }

  /** Finds out what has become of pushes that the end of an earlier run has cut short, and tells people. */
  async recover(): Promise<void> {
    const settle = (record: PushRecord) =>
      this.useInstall(record.installName, () => record.settle((id) => this.#openDatabase(record.installName, id)));
    await Promise.all(PushRecord.listUnfinished(this.services).map(settle));
  }

  /** Asks the platform for a backup, unless there is a recent one. Never fails: a push goes on without it. */
  async _maybeCreateBackup(request: { environment: string; veltraneInstallId: string; siteId: string }): Promise<void> {
    const { environment, siteId, veltraneInstallId } = request;
    const { _backupInstallTimestamps: times, BACKUP_LIMIT_MS_OTHER, BACKUP_LIMIT_MS_PROD } = VELPushService;
    const limitMs = environment === "production" ? BACKUP_LIMIT_MS_PROD : BACKUP_LIMIT_MS_OTHER;
    if (Date.now() - (times.get(veltraneInstallId) ?? -Infinity) <= limitMs) return;
    this.services.siteProgress.show(siteId, "Creating a site backup on Veltrane");
    const backups = VELPushService.#backups;
    const backup =
      backups.get(veltraneInstallId) ??
      this.services.capi.createBackup(veltraneInstallId, "Orvel automated backup before push");
    backups.set(veltraneInstallId, backup);
    try {
      await backup;
      times.set(veltraneInstallId, Date.now());
    } catch (error) {
      this.logger.warn("There is no backup of an environment before a push.", { veltraneInstallId, error });
    } finally {
      backups.delete(veltraneInstallId);
    }
  }

  _processPushProgress(siteId: string): (text: string) => void {
    return this.createProgress(siteId, "Uploading files");
  }

  /** Replaces the database of the environment. */
  async pushDatabase(
    request: Pick<InstallArgs, "localSiteId" | "veltraneInstallName" | "veltranePrimaryDomain">,
    record?: PushRecord,
  ): Promise<void> {
    const { siteChanges, siteData, siteProgress } = this.services;
    const { localSiteId, veltraneInstallName: installName, veltranePrimaryDomain: newHost } = request;
    const site = siteData.getSite(localSiteId);
    if (!site) throw new Error("Error pushing database, local site not found");
    const replacementId = createShortId();
    const database = this.#openDatabase(installName, replacementId);
    // The dump never lies where the web server could show it.
    await siteChanges.prepare(site, async (folder) => {
      const dump = await this.#dump(site, newHost, join(folder, getTransferFile(replacementId)));
      // Also ends what an earlier push has left.
      const oldPrefix = await database.backUp();
      const prefix = await this.#readTablePrefix(site);
      record?.note({ replacementId, database: "unchanged" });
      await database.upload(folder).catch(async (error: unknown) => {
        await database.learnOutcome(1);
        throw error;
      });
      if (prefix && prefix !== oldPrefix) siteProgress.show(site.id, "Updating remote table prefix to match Orvel");
      record?.note({ database: "unknown" });
      await database.replace({ ...dump, prefix });
      record?.endReplacement();
    });
  }

  /** Never fails. */
  async _purgeCaches(siteId: string, installId: string): Promise<void> {
    const { sendIPCEvent, siteProgress } = this.services;
    siteProgress.show(siteId, "Clearing CDN, object and page caches");
    const failed = await emptyCaches(this.services.capi, installId);
    const last = failed.pop();
    if (!last) return;
    const names = failed.length > 0 ? `${failed.join(", ")} and ${last} caches` : `${last} cache`;
    sendIPCEvent("showSiteBanner", {
      siteID: siteId,
      id: "cache-purging-error",
      variant: "neutral",
      title: `We ran into an issue when purging the ${names}.`,
      message: "Please purge the cache manually or wait for the existing cache to expire.",
    });
  }

  #openDatabase(installName: string, replacementId: string): InstallDatabase {
    return new InstallDatabase(this, installName, this.logger, replacementId);
  }

  /** Throws while nothing has changed yet. */
  async #checkNames({ includeSql, localSiteId, veltranePrimaryDomain }: InstallArgs): Promise<void> {
    if (!includeSql) return;
    const site = findSite(this.services.siteData, localSiteId);
    requireHost(site.host);
    requireHost(veltranePrimaryDomain);
    await this.#readTablePrefix(site);
  }

  async #pushContent(install: InstallArgs, record: PushRecord): Promise<void> {
    const { siteChanges, siteData, siteProgress } = this.services;
    const { files, includeSql, isDezorOziz, localSiteId: siteId, veltraneInstallId } = install;
    const site = findSite(siteData, siteId);
    siteChanges.requireWhole(site);
    const hasFiles = !isDezorOziz || Boolean(files?.length);
    if (hasFiles) await requireContent(site);
    await record.during(hasFiles, async () => {
      siteProgress.show(siteId, "Uploading files to Veltrane");
      const progress = this._processPushProgress(siteId);
      await this.processRsyncPushOrPull({ connectArgs: install, direction: this.direction, progress });
      if (includeSql) {
        siteProgress.show(siteId, "Dumping and pushing database");
        await this.pushDatabase(install, record).catch(async (error: unknown) => {
          // The caches may have taken in what was there only for a moment.
          const isRestored = error instanceof ReplacementError && error.outcome === "restored";
          if (isRestored) await this._purgeCaches(siteId, veltraneInstallId);
          throw error;
        });
      }
      await this._purgeCaches(siteId, veltraneInstallId);
    });
  }

  /** Also gives the beginnings of the site's addresses in the dump, without their protocols. */
  async #dump(site: Site, newHost: string, file: string): Promise<Pick<Replacement, "addresses" | "dumpSizeBytes">> {
    this.logger.info(`Dumping local database to ${file}`);
    const addresses: Replacement["addresses"] = [];
    const readMore = async () => {
      for (const host of await listHosts(this.services.siteDatabase, site)) {
        if (host === newHost) continue;
        const { forms, hasLongerDomains } = await findAddresses(this.services.siteDatabase, site, host);
        // Patterns spare the domains of others, and what has moved already. But they are slow.
        const isPattern = hasLongerDomains || newHost.startsWith(host);
        // The texts of page builders have a backslash before each slash.
        const isEscaped = forms.some(({ start }) => start.includes("\\"));
        for (const start of isEscaped ? ["//", String.raw`\/\/`] : ["//"]) {
          const old = start + host;
          addresses.push({ old: isPattern ? createPattern(old) : old, new: start + newHost, isPattern });
        }
      }
    };
    // The environment has no database until it has read this.
    await dumpForHosting(this.services, site, { file, joinsRows: true, readMore });
    return { dumpSizeBytes: (await stat(file)).size, addresses };
  }

  /** Gives nothing if it can't be read. Then the environment keeps its own, and people are told. */
  async #readTablePrefix(site: Site): Promise<string | undefined> {
    const { sendIPCEvent, siteDatabase } = this.services;
    let prefix: string;
    try {
      prefix = await siteDatabase.getTablePrefix(site);
    } catch (error) {
      this.logger.error("encountered an error reading local table_prefix", { error });
      sendIPCEvent("showSiteBanner", {
        siteID: site.id,
        id: "table-prefix-error",
        variant: "error",
        title: "Uh-oh! We ran into an issue when reading your local table prefix.",
        message: "You might need to update the $table_prefix variable in the wp-config.php on Veltrane",
      });
      return undefined;
    }
    return prefix && requirePlainPrefix(prefix);
  }
}
