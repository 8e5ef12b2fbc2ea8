import { open } from "node:fs/promises";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { ConnectDirection, TarnwellSiteEnvironment } from "../../../../shared/constants/connect.ts";
import { hasCode } from "../../../../shared/helpers/hasCode.ts";
import type { Logger } from "../../../../shared/logging.ts";
import type { TarnwellSite } from "../../../../shared/types/TarnwellRecords.ts";
import type { TarnwellDezorOzizArgs, TarnwellPushPullSiteArgs } from "../../../../shared/types/TarnwellTransfer.ts";
import type { AccountsFloor } from "../../../accounts/AccountsFloor.ts";
import { requireHttps } from "../../../platform/downloads/DownloaderQueue.ts";
import { runWorker } from "../../../platform/workers/runWorker.ts";
import { findSite } from "../../../sites/registry/findSite.ts";
import { requireWholeDump } from "../../../sites/siteDatabase/requireWholeDump.ts";
import type { SitesFloor } from "../../../sites/SitesFloor.ts";
import { hasNoFiles } from "../requireContent.ts";
import type { SiteTransfer, TransferServices } from "../SiteTransfer.ts";
import type { ConnectManifestTarnwellService } from "./ConnectManifestTarnwellService.ts";
import type { DownloadJob } from "./downloadArchiveWorker.ts";
import { exchangeFile } from "./exchangeFile.ts";
import { openRemoteSite } from "./openRemoteSite.ts";
import { openTransfer, type TarnwellRequest } from "./openTransfer.ts";
import { PulledContent } from "./PulledContent.ts";

type Collaborators = Pick<AccountsFloor & SitesFloor, "addIpcAsyncListener" | "importSite" | "tarnwellAPI"> &
  TransferServices & { connectManifestTarnwell: ConnectManifestTarnwellService };

/** What to pull, and what the platform has prepared for it. */
type Choice = Pick<TarnwellDezorOzizArgs, "partialMigrationID" | "syncInstructions">;

const workerPath = fileURLToPath(new URL("./downloadArchiveWorker.ts", import.meta.url));

/** Brings files and the database of a site on Tarnwell into a local site. */
export class TarnwellPullService {
  readonly #services: Collaborators;
  readonly #logger: Logger;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "TarnwellPullService" });
  }

  listen(): void {
    this.#services.addIpcAsyncListener("pullService:pull", (request) => this.pull(request));
    this.#services.addIpcAsyncListener("pullService:pull-to-site", (request) => this.pullToSite(request));
  }

  /** Pulls chosen files. Answers when all has ended, and people have been told how: with true if it has worked. */
  async pull(request: TarnwellDezorOzizArgs): Promise<boolean> {
    return await this.#pull(request, async () => request);
  }

  /** Pulls all that differs, and answers in the same way. */
  async pullToSite(request: TarnwellPushPullSiteArgs): Promise<boolean> {
    const { connectManifestTarnwell, sendIPCEvent } = this.#services;
    // People have seen the page of a new site already, and may have gone on.
    if (!request.requiresProvisioning) sendIPCEvent("goToRoute", `/main/site-info/${request.localSite.id}`);
    const comparison = { ...request, direction: ConnectDirection.PULL, siteId: request.localSite.id };
    return await this.#pull(request, (signal) => connectManifestTarnwell.compare(comparison, signal));
  }

  async #pull(request: TarnwellRequest, choose: (signal: AbortSignal) => Promise<Choice>): Promise<boolean> {
    const look = { direction: ConnectDirection.PULL, status: "pulling_request_backup" } as const;
    return await openTransfer(this.#services, this.#logger, request, look).run(async (transfer) => {
      const { cancellation } = transfer;
      const { name, site: remoteSite } = await cancellation.unlessCancelled(this.#readRemoteSite(request));
      const choice = await cancellation.unlessCancelled(choose(cancellation.signal));
      await this.#replaceContent(request, choice, remoteSite, transfer);
      return {
        message: `${name} has been successfully pulled from Tarnwell.`,
        event: { environment: request.environment, remoteInstallName: name },
      };
    });
  }

  /** People know a staging copy by the name of its site. */
  async #readRemoteSite(request: TarnwellPushPullSiteArgs): Promise<{ site: TarnwellSite; name: string }> {
    const { tarnwellAPI } = this.#services;
    const site = await openRemoteSite(tarnwellAPI, request).getReady();
    const isStaging = request.environment === TarnwellSiteEnvironment.STAGING;
    return { site, name: isStaging ? (await tarnwellAPI.site(request.tarnwellSiteID).get()).name : site.name };
  }

  async #replaceContent(
    request: TarnwellRequest,
    choice: Choice,
    remoteSite: TarnwellSite,
    transfer: SiteTransfer,
  ): Promise<void> {
    const { importSite, siteChanges, siteData, siteProcessManager, siteProgress } = this.#services;
    const { fullSync = false, includeSql = false } = request;
    const { cancellation } = transfer;
    const { syncInstructions } = choice;
    const { add, ln } = syncInstructions;
    // The platform can't make an archive of nothing.
    const hasArchive = includeSql || add.length + ln.length > 0;
    const url =
      hasArchive && (await cancellation.unlessCancelled(this.#requestArchive(request, choice, cancellation.signal)));
    const site = findSite(siteData, request.localSite.id);
    await siteChanges.prepare(site, async (folder) => {
      siteChanges.requireWhole(site);
      const source = join(folder, "public");
      if (url) await this.#download(url, source, site.id, cancellation);
      const content = new PulledContent(source, site.paths.webRoot, syncInstructions, !fullSync);
      content.requireContent();
      const dump = includeSql ? join(source, ".connect-pull.sql") : undefined;
      if (dump) await requireDump(dump);
      transfer.beginChange();

      const keepsFiles = Object.values(syncInstructions).flat().length === 0 || (await hasNoFiles(site));
      const change = {
        title: "Uh-oh! We ran into an issue when pulling from Tarnwell.",
        edits: site.paths.webRoot,
        database: includeSql,
        oldFiles: keepsFiles ? "delete" : "trash",
      } as const;
      await siteProgress.during(site.id, "pulling_finalizing", undefined, async () => {
        if (!siteProcessManager.hasRunningProcess(site)) await siteProcessManager.startQuietly(site, true);
        await siteChanges.run(site, change, async () => {
          siteProgress.show(site.id, "Shuffling around files...");
          await content.bringIn();
          await importSite.connectV2({ site, remoteSite, dump }).runExisting();
          transfer.connect();
        });
      });
    });
  }

  /** Has the platform pack what was chosen. Gives the address of the archive. */
  async #requestArchive(
    request: TarnwellRequest,
    { partialMigrationID, syncInstructions }: Choice,
    signal: AbortSignal,
  ): Promise<string> {
    const migration = openRemoteSite(this.#services.tarnwellAPI, request).partialMigration(partialMigrationID);
    const { manifest_url } = await migration.get();
    const upload = { method: "PUT", body: JSON.stringify(syncInstructions), signal };
    await exchangeFile(manifest_url, upload, "the list of files to pull");
    signal.throwIfAborted();
    await migration.update({ partial_migration: { status: "start", include_sql: request.includeSql ?? false } });
    const { archive_url } = await migration.pollFor({
      prop: "status",
      value: "complete",
      errorValue: "error",
      signal,
    });
    if (!archive_url) throw new Error("Tarnwell has made no archive.");
    requireHttps(archive_url);
    return archive_url;
  }

  async #download(
    url: string,
    folder: string,
    siteId: string,
    { button, signal }: SiteTransfer["cancellation"],
  ): Promise<void> {
    const message = { label: "Downloading and extracting files", ...button };
    const job: DownloadJob = { url, folder, siteId, message };
    const download = () => runWorker(workerPath, job, {}, signal);
    await this.#services.siteProgress.during(siteId, "pulling", { ...message, stripes: true }, download);
  }
}

async function requireDump(path: string): Promise<void> {
  try {
    await using file = await open(path);
    await requireWholeDump(file, "from Tarnwell");
  } catch (error) {
    throw hasCode(error, "ENOENT") ? new Error("Tarnwell has sent no database.") : error;
  }
}
