import { open } from "node:fs/promises";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { ConnectDirection, TarnwellSiteEnvironment } from "../../../../shared/constants/connect.ts";
import { KeyedLock } from "../../../../node/KeyedLock.ts";
import { hasCode } from "../../../../shared/helpers/hasCode.ts";
import { updateHostConnectionRemoteSite } from "../../../../shared/helpers/hostConnections.ts";
import type { Logger } from "../../../../shared/logging.ts";
import type { Site } from "../../../../shared/models/Site.ts";
import type { TarnwellSite } from "../../../../shared/types/TarnwellRecords.ts";
import type { TarnwellDezorOzizArgs, TarnwellPushPullSiteArgs } from "../../../../shared/types/TarnwellTransfer.ts";
import type { AccountsFloor } from "../../../accounts/AccountsFloor.ts";
import { requireHttps } from "../../../platform/downloads/DownloaderQueue.ts";
import { runWorker } from "../../../platform/workers/runWorker.ts";
import { findSite } from "../../../sites/registry/findSite.ts";
import { requireWholeDump } from "../../../sites/siteDatabase/requireWholeDump.ts";
import type { SitesFloor } from "../../../sites/SitesFloor.ts";
import { connectDuring } from "../connectDuring.ts";
import type { ConnectHistoryService } from "../ConnectHistoryService.ts";
import { showTransfer } from "../showTransfer.ts";
import { tellSuccess } from "../tellTransferEnd.ts";
import { Cancellation } from "./Cancellation.ts";
import { hasNoFiles } from "../requireContent.ts";
import type { ConnectManifestTarnwellService } from "./ConnectManifestTarnwellService.ts";
import type { DownloadJob } from "./downloadArchiveWorker.ts";
import { exchangeFile } from "./exchangeFile.ts";
import { openRemoteSite } from "./openRemoteSite.ts";
import { PulledContent } from "./PulledContent.ts";
import { tellFailure } from "./tellEnd.ts";

type Collaborators = Pick<
  AccountsFloor & SitesFloor,
  | "addIpcAsyncListener"
  | "addSite"
  | "analyticsV2"
  | "desktopShell"
  | "importSite"
  | "orvelLogger"
  | "sendIPCEvent"
  | "siteChanges"
  | "siteData"
  | "siteProcessManager"
  | "siteProgress"
  | "siteProvisioner"
  | "tarnwellAPI"
  | "userData"
> & { connectHistory: ConnectHistoryService; connectManifestTarnwell: ConnectManifestTarnwellService };

/** What to pull, and what the platform has prepared for it. */
type Choice = Pick<TarnwellDezorOzizArgs, "partialMigrationID" | "syncInstructions">;

const workerPath = fileURLToPath(new URL("./downloadArchiveWorker.ts", import.meta.url));

/** Brings files and the database of a site on the older hosting platform into a local site. */
export class TarnwellPullService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  /** What a pull is to change depends on what the one before it has left. */
  readonly #turns = new KeyedLock();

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
    const pull = () =>
      this.#pull(request, async (site, signal) => {
        const comparison = { ...request, direction: ConnectDirection.PULL, siteId: site.id };
        return await connectManifestTarnwell.compare(comparison, signal);
      });
    return await connectDuring(this.#services, request.localSite.id, request.connection, pull);
  }

  async #pull(
    request: TarnwellPushPullSiteArgs,
    choose: (site: Site, signal: AbortSignal) => Promise<Choice>,
  ): Promise<boolean> {
    const { desktopShell, siteChanges, siteData, siteProgress, siteProvisioner } = this.#services;
    const site = findSite(siteData, request.localSite.id);
    using cancellation = new Cancellation(desktopShell, getCancelChannel(site.id));
    const { signal } = cancellation;
    try {
      await showTransfer(this.#services, site, "pulling_request_backup", async () => {
        const { environment, requiresProvisioning, tarnwellSiteID } = request;
        // First, so that whatever fails, people have a site with which they can try again.
        if (requiresProvisioning) {
          const provision = () => siteProvisioner.provision(site);
          await siteProgress.during(site.id, "pulling_provisioning", "Provisioning site", provision);
          signal.throwIfAborted();
        }
        siteData.updateSite(site.id, updateHostConnectionRemoteSite(site, tarnwellSiteID, environment));
        const remote = await cancellation.unlessCancelled(this.#readRemoteSite(request));
        await this.#turns.run(site.id, async () => {
          const choice = await cancellation.unlessCancelled(choose(site, signal));
          await this.#replaceContent(request, choice, remote.site, cancellation);
        });
        this.#tellSuccess(site, environment, remote.name);
      });
      return true;
    } catch (error) {
      if (signal.aborted) {
        await this.#finishCancel(request, cancellation);
        return false;
      }
      // Otherwise people have been told already where its old content is.
      const outcome = siteChanges.isWhole(site) ? "Your site on this computer is as it was before." : "";
      const failure = { siteId: site.id, direction: ConnectDirection.PULL, error, outcome };
      tellFailure(this.#services, this.#logger, failure);
      return false;
    }
  }

  /** People know a staging copy by the name of its site. */
  async #readRemoteSite(request: TarnwellPushPullSiteArgs): Promise<{ site: TarnwellSite; name: string }> {
    const { tarnwellAPI } = this.#services;
    const site = await openRemoteSite(tarnwellAPI, request).get();
    const isStaging = request.environment === TarnwellSiteEnvironment.STAGING;
    return { site, name: isStaging ? (await tarnwellAPI.site(request.tarnwellSiteID).get()).name : site.name };
  }

  async #replaceContent(
    request: TarnwellPushPullSiteArgs,
    choice: Choice,
    remoteSite: TarnwellSite,
    cancellation: Cancellation,
  ): Promise<void> {
    const { importSite, siteChanges, siteData, siteProcessManager, siteProgress } = this.#services;
    const { fullSync = false, includeSql = false } = request;
    const { signal } = cancellation;
    const { syncInstructions } = choice;
    const { add, ln } = syncInstructions;
    // The platform can't make an archive of nothing.
    const hasArchive = includeSql || add.length + ln.length > 0;
    const url = hasArchive && (await cancellation.unlessCancelled(this.#requestArchive(request, choice, signal)));
    const site = findSite(siteData, request.localSite.id);
    await siteChanges.prepare(site, async (folder) => {
      siteChanges.requireWhole(site);
      const source = join(folder, "public");
      if (url) await this.#download(url, source, site.id, signal);
      const content = new PulledContent(source, site.paths.webRoot, syncInstructions, !fullSync);
      content.requireContent();
      const dump = includeSql ? join(source, ".connect-pull.sql") : undefined;
      if (dump) await requireDump(dump);
      signal.throwIfAborted();
      cancellation[Symbol.dispose]();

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
        });
      });
    });
  }

  /** Has the platform pack what was chosen. Gives the address of the archive. */
  async #requestArchive(
    request: TarnwellPushPullSiteArgs,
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

  async #download(url: string, folder: string, siteId: string, signal: AbortSignal): Promise<void> {
    const message = {
      label: "Downloading and extracting files",
      showCancel: true,
      cancelText: "Cancel pull",
      onCancelIPCEvent: getCancelChannel(siteId),
    };
    const job: DownloadJob = { url, folder, siteId, message };
    const download = () => runWorker(workerPath, job, {}, signal);
    await this.#services.siteProgress.during(siteId, "pulling", { ...message, stripes: true }, download);
  }

  /** A site that was made for the pull goes again. */
  async #finishCancel(
    { localSite, requiresProvisioning }: TarnwellPushPullSiteArgs,
    { isFromWindow }: Cancellation,
  ): Promise<void> {
    if (!requiresProvisioning) return;
    this.#services.analyticsV2.trackEvent("v2_site_new_cancel_flow", { flow: "pull from Tarnwell" });
    if (isFromWindow) await this.#services.addSite.removeSiteForPull(localSite);
  }

  #tellSuccess(site: Site, environment: string, name: string): void {
    const { analyticsV2, sendIPCEvent } = this.#services;
    analyticsV2.trackEvent("v2_site_new_start_flow", { flow: "pull from Tarnwell" });
    tellSuccess(this.#services, this.#logger, {
      direction: ConnectDirection.PULL,
      environment,
      remoteInstallName: name,
      banner: {
        siteID: site.id,
        id: "site-pulled",
        title: "Pull complete!",
        message: `${name} has been successfully pulled from Tarnwell.`,
      },
    });
    sendIPCEvent("sitePulled", site);
    sendIPCEvent("refreshSiteVersions");
  }
}

const getCancelChannel = (siteId: string) => `pullService.cancel.${siteId}`;

async function requireDump(path: string): Promise<void> {
  try {
    await using file = await open(path);
    await requireWholeDump(file, "from Tarnwell");
  } catch (error) {
    throw hasCode(error, "ENOENT") ? new Error("Tarnwell has sent no database.") : error;
  }
}
