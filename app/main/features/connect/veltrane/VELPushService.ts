import { stat } from "node:fs/promises";
import { join } from "node:path";
import type { HostingRecord } from "../../../../shared/hostingApi/records.ts";
import type { Site } from "../../../../shared/models/Site.ts";
import type { ConnectArgs } from "../../../../shared/types/ConnectArgs.ts";
import { createShortId } from "../../../../node/createShortId.ts";
import { createPattern } from "../../../sites/addresses/addressForms.ts";
import { findAddresses } from "../../../sites/addresses/findAddresses.ts";
import { findSite } from "../../../sites/registry/findSite.ts";
import { UnfinishedWork } from "../../../sites/registry/UnfinishedWork.ts";
import { quoteName } from "../../../sites/siteDatabase/quoteSql.ts";
import { dumpForHosting } from "../dumpForHosting.ts";
import { requireContent } from "../requireContent.ts";
import { requirePlainPrefix } from "../requirePlainPrefix.ts";
import { getTransferFile, type Outcome, type Replacement } from "./databaseCommands.ts";
import { InstallDatabase, ReplacementError } from "./InstallDatabase.ts";
import { getDefaultDomain, isHost, requireHost, requireInstallName } from "./installNames.ts";
import { type ConnectServices, VELBaseService } from "./VELBaseService.ts";

/** What a push has done to the environment so far. */
interface PushState {
  siteId: string;
  installId: string;
  installName: string;
  hasNewFiles: boolean;
  hasDump: boolean;
  /** Unknown until somebody hears how its replacement has ended. */
  database: Outcome | "unknown";
  replacementId: string;
  /** Whether a start has told people that nobody knows. */
  isTold?: boolean;
}

const minuteMs = 60_000;
const errorTitle = "Uh-oh! We ran into an issue when pushing to Veltrane.";

const cacheNames: [HostingRecord<"PurgeCacheRequest">["type"], string][] = [
  ["cdn", "CDN"],
  ["object", "object"],
  ["page", "page"],
];

/** Brings the files and the database of a local site to an environment on the main hosting platform. */
export class VELPushService extends VELBaseService {
  /** After a shorter time, an environment needs no further backup before a push. */
  static readonly BACKUP_LIMIT_MS_PROD = 120 * minuteMs;
  static readonly BACKUP_LIMIT_MS_OTHER = 480 * minuteMs;
  /** When the latest backup of each environment was made, by their ids. */
  static readonly _backupInstallTimestamps = new Map<string, number>();
  override readonly direction = "push";
  /** By the names of the environments: what one site has left there doesn't end with its push to another one. */
  readonly #unfinished: UnfinishedWork<PushState>;

  constructor(services: ConnectServices) {
    super(services);
    this.#unfinished = new UnfinishedWork(services, "unfinished-pushes");
  }

  override listen(): void {
    this.services.addIpcAsyncListener("velPushService:push", (connectArgs) => this.push(connectArgs));
  }

  /** Answers whether it has worked. If not, people have been told, also what has become of the environment. */
  async push(connectArgs: ConnectArgs): Promise<boolean> {
    const { sendIPCEvent, siteData, siteProgress, siteQueue } = this.services;
    const { environment, localSiteId, veltraneInstallId, veltraneInstallName: installName } = connectArgs;
    const site = findSite(siteData, localSiteId);
    const state: PushState = {
      siteId: site.id,
      installId: veltraneInstallId,
      installName,
      hasNewFiles: false,
      hasDump: false,
      database: "unchanged",
      replacementId: createShortId(),
    };
    const isDone = await this.transfer(site, "pushing_v2", {
      connection: connectArgs.connection,
      steps: async () => {
        if (!environment) throw new Error("environment is undefined");
        await this.#checkNames(site, connectArgs);
        await this._maybeCreateBackup({ environment, veltraneInstallId, siteId: site.id });
        siteProgress.show(site.id, "Ensuring SSH key");
        await this.ensureSSHKey();
        await siteQueue.run(site.id, () => this.useInstall(installName, () => this.#pushContent(connectArgs, state)));
      },
      // A note that is still there also tells of an earlier push.
      describeOutcome: () => describeState(this.#unfinished.get(installName) ?? state),
    });
    if (!isDone) return false;
    this.tellSuccess(connectArgs, {
      siteID: site.id,
      id: "site-pushed",
      title: "Push complete!",
      message: `${site.name} has been pushed to Veltrane.`,
    });
    sendIPCEvent("refreshSiteVersions");
    return true;
  }

  /** Finds out what has become of pushes that the end of an earlier run has cut short, and tells people. */
  async settleLeftovers(): Promise<void> {
    const { errorHandler, siteData } = this.services;
    const settle = async (key: string, state: PushState) => {
      const answer = state.hasDump && (await this.#openDatabase(state).learnOutcome());
      const database = (state.database === "unknown" && answer) || state.database;
      if (database === "pushed" || database === "restored") await this.#emptyCaches(state.installId);
      if (database === "unknown" && state.isTold) return;
      const name = siteData.getSite(state.siteId)?.name ?? "a deleted site";
      const text = `The push of "${name}" to ${state.installName} was cut short. ${describeState({ ...state, database })}`;
      errorHandler.tell({ title: errorTitle, text, error: new Error("A push was cut short.") });
      if (database === "unknown") this.#unfinished.note(key, { ...state, isTold: true });
      else this.#unfinished.forget(key);
    };
    const leftovers = Object.entries(this.#unfinished.list());
    await Promise.all(leftovers.map(([key, state]) => this.useInstall(state.installName, () => settle(key, state))));
  }

  /** Asks the platform for a backup, unless there is a recent one. Never fails: a push goes on without it. */
  async _maybeCreateBackup(request: { environment: string; veltraneInstallId: string; siteId: string }): Promise<void> {
    const { environment, siteId, veltraneInstallId } = request;
    const { _backupInstallTimestamps: times, BACKUP_LIMIT_MS_OTHER, BACKUP_LIMIT_MS_PROD } = VELPushService;
    const limitMs = environment === "production" ? BACKUP_LIMIT_MS_PROD : BACKUP_LIMIT_MS_OTHER;
    if (Date.now() - (times.get(veltraneInstallId) ?? -Infinity) <= limitMs) return;
    this.services.siteProgress.show(siteId, "Creating a site backup on Veltrane");
    try {
      await this.services.capi.createBackup(veltraneInstallId, "Orvel automated backup before push");
      times.set(veltraneInstallId, Date.now());
    } catch (error) {
      this.logger.warn("There is no backup of an environment before a push.", { veltraneInstallId, error });
    }
  }

  _processPushProgress(siteId: string): (text: string) => void {
    return this.createProgress(siteId, "Uploading files");
  }

  /** Replaces the database of the environment. `setState` is called before each step that a crash could cut short. */
  async pushDatabase(
    request: Pick<ConnectArgs, "localSiteId" | "veltraneInstallName" | "veltranePrimaryDomain">,
    setState: (change: Partial<PushState>) => void = () => {},
  ): Promise<void> {
    const { siteChanges, siteData, siteProgress } = this.services;
    const { localSiteId, veltraneInstallName: installName, veltranePrimaryDomain } = request;
    const site = siteData.getSite(localSiteId);
    if (!site) throw new Error("Error pushing database, local site not found");
    const replacementId = createShortId();
    const database = this.#openDatabase({ installName, replacementId });
    // The dump never lies where the web server could show it.
    await siteChanges.prepare(site, async (folder) => {
      const newHost = veltranePrimaryDomain || getDefaultDomain(installName);
      const dump = await this.#dump(site, newHost, join(folder, getTransferFile(replacementId)));
      // Also ends what an earlier push has left.
      const oldPrefix = await database.backUp();
      const prefix = await this.#readTablePrefix(site);
      setState({ hasDump: true, database: "unchanged", replacementId });
      await database.upload(folder).catch(async (error: unknown) => {
        await database.learnOutcome(1);
        throw error;
      });
      if (prefix && prefix !== oldPrefix) siteProgress.show(site.id, "Updating remote table prefix to match Orvel");
      setState({ database: "unknown" });
      await database.replace({ ...dump, prefix });
    });
  }

  /** Never fails. */
  async _purgeCaches(siteId: string, installId: string): Promise<void> {
    const { sendIPCEvent, siteProgress } = this.services;
    siteProgress.show(siteId, "Clearing CDN, object and page caches");
    const failed = await this.#emptyCaches(installId);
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

  /** Gives the names of those that could not be emptied, in the order of their failures. */
  async #emptyCaches(installId: string): Promise<string[]> {
    const failed: string[] = [];
    const empty = ([type, name]: (typeof cacheNames)[number]) =>
      this.services.capi.purgeCache(installId, type).catch(() => void failed.push(name));
    await Promise.all(cacheNames.map(empty));
    return failed;
  }

  #openDatabase({ installName, replacementId }: Pick<PushState, "installName" | "replacementId">): InstallDatabase {
    return new InstallDatabase(this, installName, this.logger, replacementId);
  }

  /** Throws while nothing has changed yet. */
  async #checkNames(
    site: Site,
    { includeSql, veltraneInstallName, veltranePrimaryDomain }: ConnectArgs,
  ): Promise<void> {
    requireInstallName(veltraneInstallName);
    if (!includeSql) return;
    requireHost(site.host);
    if (veltranePrimaryDomain) requireHost(veltranePrimaryDomain);
    await this.#readTablePrefix(site);
  }

  async #pushContent(connectArgs: ConnectArgs, state: PushState): Promise<void> {
    const { siteChanges, siteData, siteProgress } = this.services;
    const { files, includeSql, isDezorOziz, localSiteId, veltraneInstallId, veltraneInstallName } = connectArgs;
    const site = findSite(siteData, localSiteId);
    siteChanges.requireWhole(site);
    const { hasDump, database, replacementId } = this.#unfinished.get(veltraneInstallName) ?? state;
    Object.assign(state, { hasDump, database, replacementId });
    // On a full disk this throws, and the step isn't taken.
    const setState = (change: Partial<PushState>) => {
      this.#unfinished.note(veltraneInstallName, { ...state, ...change });
      Object.assign(state, change);
    };
    const hasFiles = !isDezorOziz || Boolean(files?.length);
    if (hasFiles) await requireContent(site);
    try {
      setState({ hasNewFiles: hasFiles });
      siteProgress.show(site.id, "Uploading files to Veltrane");
      const progress = this._processPushProgress(site.id);
      await this.processRsyncPushOrPull({ connectArgs, direction: this.direction, progress });
      if (includeSql) {
        siteProgress.show(site.id, "Dumping and pushing database");
        await this.pushDatabase(connectArgs, setState);
        state.database = "pushed";
      }
      await this._purgeCaches(site.id, veltraneInstallId);
    } catch (error) {
      if (error instanceof ReplacementError) state.database = error.outcome;
      // The caches may have taken in what was there only for a moment.
      if (state.database === "restored") await this._purgeCaches(site.id, veltraneInstallId);
      throw error;
    } finally {
      if (!globalThis.quitFlags.willQuitApp && state.database !== "unknown")
        this.#unfinished.forget(veltraneInstallName);
    }
  }

  /** Also gives the beginnings of the site's addresses in the dump, without their protocols. */
  async #dump(site: Site, newHost: string, file: string): Promise<Pick<Replacement, "addresses" | "dumpSizeBytes">> {
    this.logger.info(`Dumping local database to ${file}`);
    const addresses: Replacement["addresses"] = [];
    const readMore = async () => {
      for (const host of await this.#listHosts(site)) {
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

  /**
   * WordPress may still be at another host, for example after a change of the router's mode. Visitors of the environment would
   * be sent there.
   */
  async #listHosts(site: Site): Promise<string[]> {
    const { siteDatabase } = this.services;
    const table = quoteName(`${await siteDatabase.getTablePrefix(site)}options`);
    const query = `SELECT option_value FROM ${table} WHERE option_name IN ('home', 'siteurl')`;
    const addresses = (await siteDatabase.runQuery(site, query)).split("\n");
    // With the letters that stand there, since the search tells capital ones apart.
    const stored = addresses.map((address) => /^https?:\/\/([^/\s]+)/i.exec(address)?.[1] ?? "");
    const hosts = new Set([site.host, ...stored.filter(isHost)]);
    // One of them may be the beginning of another one, which has a port.
    return [...hosts].toSorted((one, other) => other.length - one.length);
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

function describeState({ installName, hasNewFiles, database }: PushState): string {
  if (database === "pushed") return "All that you have pushed is there.";
  const old = "The database there is as it was before.";
  const databaseStates = {
    unchanged: old,
    restored: old,
    broken: `The database there could not be put back. What it held is kept there in the folder _velprivate. Your next push or pull of the database of ${installName} tries again first.`,
    unknown:
      "Nobody could tell yet whether the database there is the old or the new one. Orvel asks again when it starts next.",
  };
  return databaseStates[database] + (hasNewFiles ? " Some files there may be new or deleted already." : "");
}
