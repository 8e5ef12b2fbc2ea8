import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { ConnectDirection } from "../../../../shared/constants/connect.ts";
import type { Logger } from "../../../../shared/logging.ts";
import type { Site } from "../../../../shared/models/Site.ts";
import type { TarnwellDezorOzizArgs, TarnwellPushPullSiteArgs } from "../../../../shared/types/TarnwellTransfer.ts";
import { rewriteFile } from "../../../../node/files/replaceInFile.ts";
import type { AccountsFloor } from "../../../accounts/AccountsFloor.ts";
import { RefusedError } from "../../../accounts/tarnwell/RefusedError.ts";
import type { ResourceSite, ResourceSitePartialMigration } from "../../../accounts/tarnwell/resources.ts";
import { requireHttps } from "../../../platform/downloads/DownloaderQueue.ts";
import { runWorker } from "../../../platform/workers/runWorker.ts";
import { moveHosts } from "../../../sites/addresses/moveHosts.ts";
import { findSite } from "../../../sites/registry/findSite.ts";
import type { SitesFloor } from "../../../sites/SitesFloor.ts";
import { dumpForHosting } from "../dumpForHosting.ts";
import { listHosts } from "../listHosts.ts";
import { requireContent } from "../requireContent.ts";
import { requirePlainPrefix } from "../requirePlainPrefix.ts";
import type { SiteTransfer, TransferServices } from "../SiteTransfer.ts";
import type { ConnectManifestTarnwellService } from "./ConnectManifestTarnwellService.ts";
import { ConnectUploadError } from "./ConnectUploadError.ts";
import { openRemoteSite } from "./openRemoteSite.ts";
import { openTransfer, type TarnwellRequest } from "./openTransfer.ts";
import { renameTablePrefix } from "./renameTablePrefix.ts";
import type { UploadJob, UploadResult } from "./uploadArchiveWorker.ts";
import { WordPressVersions } from "./WordPressVersions.ts";

type Collaborators = Pick<
  AccountsFloor & SitesFloor,
  "addIpcAsyncListener" | "configTemplates" | "siteDatabase" | "tarnwellAPI" | "vuzererorServices" | "wpCli"
> &
  TransferServices & { connectManifestTarnwell: ConnectManifestTarnwellService };

/** What to push, and what the platform has prepared for it. */
type Choice = Pick<TarnwellDezorOzizArgs, "partialMigrationID" | "syncInstructions">;

const workerPath = fileURLToPath(new URL("./uploadArchiveWorker.ts", import.meta.url));
/** All others are refusals, such as that of an address whose time is over. */
const lastAcceptedStatus = 202;

/** Sends files and the database of a local site to Tarnwell, which then does the rest itself. */
export class TarnwellPushService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  readonly #versions: WordPressVersions;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "TarnwellPushService" });
    this.#versions = new WordPressVersions(services);
  }

  listen(): void {
    this.#services.addIpcAsyncListener("pushService:push", (request) => this.push(request));
    this.#services.addIpcAsyncListener("pushService:push-to-site", (request) => this.pushToSite(request));
  }

  /** Pushes chosen files. Answers when all has ended, and people have been told how: with true if it has worked. */
  async push(request: TarnwellDezorOzizArgs): Promise<boolean> {
    return await this.#push(request, async () => request);
  }

  /** Pushes all that differs, and answers in the same way. */
  async pushToSite(request: TarnwellPushPullSiteArgs): Promise<boolean> {
    const { connectManifestTarnwell, tarnwellAPI } = this.#services;
    return await this.#push(request, async (site, signal) => {
      // A staging copy may be older than the site that it will become.
      if (!(await this.#versions.check(site, tarnwellAPI.site(request.tarnwellSiteID)))) return undefined;
      signal.throwIfAborted();
      if (!request.dbOnly) await requireContent(site);
      const comparison = { ...request, direction: ConnectDirection.PUSH, siteId: site.id };
      return await connectManifestTarnwell.compare(comparison, signal);
    });
  }

  async #push(
    request: TarnwellRequest,
    choose: (site: Site, signal: AbortSignal) => Promise<Choice | undefined>,
  ): Promise<boolean> {
    const { siteData, siteProgress } = this.#services;
    const uncertainty = "Tarnwell may have begun to change the site there.";
    let outcome = "Nothing has changed on Tarnwell.";
    const change = async (order: () => Promise<void>) => {
      const earlierOutcome = outcome;
      outcome = uncertainty;
      try {
        await order();
      } catch (error) {
        if (error instanceof RefusedError) outcome = earlierOutcome;
        throw error;
      }
    };
    const transfer = openTransfer(this.#services, this.#logger, request, {
      direction: ConnectDirection.PUSH,
      status: "pushing_preparing",
      describeOutcome: () => outcome,
    });
    return await transfer.run(async () => {
      const { cancellation } = transfer;
      const site = findSite(siteData, request.localSite.id);
      const choice = await cancellation.unlessCancelled(choose(site, cancellation.signal));
      // People have been told what has to be done first.
      if (!choice) return undefined;
      await this.#upload(site, request, choice, cancellation);
      transfer.beginChange(uncertainty);
      const remoteSite = openRemoteSite(this.#services.tarnwellAPI, request);
      // From here on, the platform works by itself.
      await siteProgress.during(site.id, "pushing_processing", undefined, async () => {
        const upgrade = await this.#versions.findUpgrade(site, remoteSite);
        if (upgrade) await change(upgrade);
        const migration = remoteSite.partialMigration(choice.partialMigrationID);
        await change(() => startMigration(migration, request.includeSql ?? false));
      });
      return {
        message: `${site.name} is processing on Tarnwell.`,
        event: { environment: request.environment, remoteInstallName: remoteSite.metadata?.name },
      };
    });
  }

  async #upload(
    site: Site,
    request: TarnwellRequest,
    { partialMigrationID, syncInstructions }: Choice,
    cancellation: SiteTransfer["cancellation"],
  ): Promise<void> {
    const { button, signal } = cancellation;
    const { siteChanges, siteProgress, tarnwellAPI } = this.#services;
    const { includeSql = false } = request;
    if (!includeSql && Object.values(syncInstructions).flat().length === 0) throw new Error("Nothing to push!");
    const remoteSite = openRemoteSite(tarnwellAPI, request);
    const migration = remoteSite.partialMigration(partialMigrationID);
    const { archive_url: url } = await cancellation.unlessCancelled(migration.get());
    if (!url) throw new Error("Tarnwell has no place for the archive.");
    requireHttps(url);
    // The dump never lies where the web server could show it.
    await siteChanges.prepare(site, async (folder) => {
      siteChanges.requireWhole(site);
      const dump = includeSql ? join(folder, "dump.sql") : undefined;
      if (dump) await this._exportDB(site, remoteSite, dump);
      signal.throwIfAborted();
      const message = { label: "Uploading to Tarnwell", ...button };
      const publicFolder = site.paths.webRoot;
      const job: UploadJob = { url, publicFolder, syncInstructions, dump, siteId: site.id, message };
      const send = () => runWorker<UploadResult>(workerPath, job, {}, signal);
      const { status, statusMessage, isWebPage } = await siteProgress.during(
        site.id,
        "pushing_v2",
        { ...message, stripes: true },
        send,
      );
      if (status > lastAcceptedStatus) throw new ConnectUploadError(status, statusMessage);
      if (isWebPage) throw new Error("A web page came in place of Tarnwell's answer.");
    });
  }

  /** Writes the database with the names that its tables have on the platform. */
  async _exportDB(site: Site, remoteSite: ResourceSite, file: string): Promise<void> {
    const { siteDatabase } = this.#services;
    const { wordpress } = await remoteSite.getReady();
    const newPrefix = requirePlainPrefix(wordpress.db_prefix);
    let oldPrefix = "";
    let prefixes: string[] = [];
    let hosts: string[] = [];
    const readMore = async () => {
      oldPrefix = requirePlainPrefix(await siteDatabase.getTablePrefix(site));
      prefixes = (await siteDatabase.getTablePrefix(site, true, true)) as string[];
      hosts = await listHosts(siteDatabase, site);
    };
    await dumpForHosting(this.#services, site, { file, readMore });
    // This is the one that the platform then replaces by that of the site there.
    if (hosts.some((host) => host !== site.host)) await rewriteFile(file, [moveHosts(hosts, site.host)]);
    await renameTablePrefix(file, { oldPrefix, newPrefix, prefixes });
  }
}

async function startMigration(migration: ResourceSitePartialMigration, withDatabase: boolean): Promise<void> {
  try {
    await migration.update({ partial_migration: { status: "start", include_sql: withDatabase } });
  } catch (error) {
    if (error instanceof RefusedError) throw error;
    // Perhaps only the answer was lost.
    const current = await migration.get().catch(() => undefined);
    if (!current || ["ready", "error"].includes(current.status)) throw error;
  }
}
