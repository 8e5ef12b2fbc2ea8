import { existsSync } from "node:fs";
import { rm } from "node:fs/promises";
import { basename } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { HooksMain } from "../../../shared/hooks/HooksMain.ts";
import { ipcEvents } from "../../../shared/ipc/ipcEvents.ts";
import { hasCode } from "../../../shared/helpers/hasCode.ts";
import type { IpcEvents } from "../../../shared/ipc/messages.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { describeReason } from "../../../node/describeReason.ts";
import { resetWindowsPermissions } from "../../../node/elevation/resetWindowsPermissions.ts";
import { findForeignContent, holds } from "../registry/siteFolders.ts";
import { DownloaderQueue } from "../../platform/downloads/DownloaderQueue.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { findDataFolder } from "../siteDatabase/findDataFolder.ts";
import { findSite } from "../registry/findSite.ts";
import { waitForStrayProcesses } from "../siteProcesses/strayProcesses/strayProcesses.ts";
import { requireSiteFolder } from "../siteProcesses/requireSiteFolder.ts";
import { UnfinishedWork } from "../registry/UnfinishedWork.ts";
import { findEntryScripts } from "../registry/findEntryScripts.ts";
import { serviceDownloadsQueue } from "../servicePackages/VuzererorServicesService.ts";
import { runOnlyDatabase } from "../siteDatabase/runOnlyDatabase.ts";

type Collaborators = Pick<
  SitesFloor,
  | "analyticsV2"
  | "configTemplates"
  | "desktopShell"
  | "errorHandler"
  | "hostsFile"
  | "httpGateway"
  | "orvelLogger"
  | "router"
  | "sendIPCEvent"
  | "siteData"
  | "siteDatabase"
  | "siteProcessManager"
  | "siteProgress"
  | "siteQueue"
  | "sitesOrganization"
  | "userData"
  | "vuzererorServices"
> &
  Partial<LaterServices>;

interface LaterServices {
  connectHistory: { deleteEventsForSite(siteId: string): void };
}

type DeleteSiteRequest = IpcEvents["deleteSite"][0];
type DeleteSitesRequest = IpcEvents["deleteSites"][0];

const trashAttempts = 4;
const trashPauseMs = 250;

/** Takes sites out of the application: their servers, their data, their names and, if wanted, their files. */
export class DeleteSiteService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  /** What goes to the trash with each site that is being removed. */
  readonly #unfinished: UnfinishedWork<string[]>;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "DeleteSiteService" });
    this.#unfinished = new UnfinishedWork(services, "unfinished-deletions");
  }

  listen(): void {
    const { messages } = this.#services.desktopShell;
    messages.on("deleteSite", (_event, request: DeleteSiteRequest) => void this.deleteSite(request));
    messages.on("deleteSites", (_event, request: DeleteSitesRequest) => void this.deleteSites(request));
  }

  /** All at the same time. */
  async deleteSites({ siteIds, trashFiles, updateHosts = true }: DeleteSitesRequest): Promise<void> {
    await Promise.all(siteIds.map((id) => this.deleteSite({ site: { id }, trashFiles, updateHosts: false })));
    if (updateHosts) void this.#updateHosts();
  }

  /** Waits for what is going on with the site. Never fails: people are told why the site stays. */
  async deleteSite({ site: { id }, trashFiles, updateHosts = true }: DeleteSiteRequest): Promise<void> {
    const { analyticsV2, siteData, siteProcessManager, siteQueue } = this.#services;
    const track = analyticsV2.trackEventWithStatus("v2_site_delete", { trashFiles });
    track("start");
    try {
      findSite(siteData, id);
      this.#cancelTransfers(id);
      this.#showDeletion(id);
      await siteQueue.run(id, async () => {
        const site = siteData.getSite(id);
        // A new site whose download was cancelled has gone by itself.
        if (!site) return;
        // What was going on until now has left another status.
        this.#showDeletion(id);
        await siteProcessManager.stop(site, {});
        const trashedPaths = trashFiles ? [site.longPath] : [];
        await this.#saveDatabase(site, trashedPaths);
        this.#noteDeletion(id, trashedPaths);
        try {
          await this.#removeStoppedSite(site, trashedPaths);
        } catch (error) {
          // People keep a site that is still whole and go on working with it. The next start must not delete it then.
          if (existsSync(site.longPath) && existsSync(findDataFolder(site))) this.#unfinished.forget(id);
          throw error;
        }
        this.#unfinished.forget(id);
      });
      if (updateHosts) await this.#updateHosts();
      track("success");
    } catch (error) {
      track("failure");
      await this.#tellFailure(id, error);
    }
  }

  /**
   * In the site's turn: removes all that the application has of it, its database too, and moves these files and folders
   * to the trash. A folder stands before what lies in it.
   */
  async removeSite(site: Site, trashedPaths: string[]): Promise<void> {
    await this.#services.siteProcessManager.stop(site, {});
    await this.#removeStoppedSite(site, trashedPaths);
  }

  /** Removes the rest of the sites whose deletion was cut short by the end of an earlier run. Never fails. */
  async recover(): Promise<void> {
    const deletions = Object.entries(this.#unfinished.list());
    if (deletions.length === 0) return;
    await Promise.all(deletions.map(([id, trashedPaths]) => this.#finishDeletion(id, trashedPaths)));
    await this.#updateHosts();
  }

  async showWindowsAdminError(): Promise<void> {
    await this.#services.desktopShell.dialogs.showMessageBox(globalThis.mainWindow ?? null, {
      type: "warning",
      title: "Could not set file permissions",
      message: "Please run Orvel as Administrator",
      buttons: ["OK"],
      defaultId: 0,
    });
  }

  /**
   * Leaves a dump with the site's files, wherever they go. The last one won't do: it is as old as the last stop, and
   * sites that end with the application make none.
   */
  async #saveDatabase(site: Site, trashedPaths: string[]): Promise<void> {
    const { desktopShell, errorHandler, siteDatabase } = this.#services;
    const runData = findRunData(site);
    if (!existsSync(findDataFolder(site))) return;
    let needsRoom = false;
    try {
      requireSiteFolder(site);
      await runOnlyDatabase(this.#services, site, async () => {
        needsRoom = true;
        // Nothing else keeps them.
        const options = { hasRoutines: true };
        await siteDatabase.dump(site, undefined, options);
        needsRoom = false;
        await siteDatabase.dumpOthers(site, options);
      });
    } catch (error) {
      // Whoever keeps the files counts on the dump among them, and can make room for it.
      if (needsRoom && trashedPaths.length === 0) throw error;
      // The quit has ended the database, which is fine. The site stays, and people can delete it again.
      if (globalThis.quitFlags.willQuitApp) throw error;
      // Nobody should have to keep a site because its database is broken.
      this.#noteDeletion(site.id, [runData, ...trashedPaths]);
      await desktopShell.desktop.trashItem(runData).catch((trashError: unknown) => {
        this.#unfinished.forget(site.id);
        throw trashError;
      });
      errorHandler.tell({
        title: "Uh-oh! Unable to dump database.",
        text: `The database of "${site.name}" is in the trash as it was, in the folder "${basename(runData)}".\n\n${describeReason(error)}`,
        error,
      });
    }
  }

  async #removeStoppedSite(site: Site, trashedPaths: string[]): Promise<void> {
    const { connectHistory, router, sendIPCEvent, siteData, siteQueue, sitesOrganization } = this.#services;
    const runData = findRunData(site);
    const leftPaths: string[] = [];
    for (const path of trashedPaths) {
      // A folder that could not go keeps all that lies in it, and people have been told of it once.
      if (leftPaths.some((left) => holds(left, path))) continue;
      if (!(await this.#moveToTrash(path, site))) leftPaths.push(path);
    }
    this.#logger.info(`Deleting ${runData}`);
    for (const path of [runData, ...Object.values(findEntryScripts(site.id))]) {
      await rm(path, { recursive: true, force: true, maxRetries: 5 }).catch((error: unknown) =>
        this.#logger.warn("Unable to delete site run data folder", { error }),
      );
    }
    try {
      router.remove(site.domain);
    } catch (error) {
      this.#logger.warn("Unable to remove route for site.", { error });
    }
    connectHistory?.deleteEventsForSite(site.id);
    sendIPCEvent("unselectSite", site.id);
    siteData.deleteSite(site.id);
    // Otherwise a new site with the same route would seem to be known to it already.
    void router.restart(false);
    try {
      sitesOrganization.deleteSitesFromGroups([site.id], true);
    } catch (error) {
      this.#logger.warn("Unable to take the site out of its group.", { error });
    }
    siteQueue
      .runOutside(() => HooksMain.doActions("siteDeleted", site.id))
      .catch((error: unknown) => this.#logger.warn("An add-on failed after a site was deleted.", { error }));
  }

  async #finishDeletion(id: string, trashedPaths: string[]): Promise<void> {
    const { desktopShell, siteData, siteProcessManager, siteQueue } = this.#services;
    try {
      if (siteData.getSite(id)) this.#showDeletion(id);
      await siteQueue.run(id, async () => {
        await waitForStrayProcesses();
        const site = siteData.getSite(id);
        if (!site) return this.#unfinished.forgetIfGone(id);
        await siteProcessManager.stop(site, {});
        const runData = findRunData(site);
        // It is listed if its database could not be dumped, so it must not be deleted for good.
        if (trashedPaths.includes(runData) && existsSync(runData)) await desktopShell.desktop.trashItem(runData);
        await this.#removeStoppedSite(
          site,
          trashedPaths.filter((path) => path !== runData),
        );
        this.#unfinished.forget(id);
      });
    } catch (error) {
      await this.#tellFailure(id, error);
    }
  }

  /** Only logs a failure, because people also delete sites when the disk is full. */
  #noteDeletion(id: string, trashedPaths: string[]): void {
    try {
      this.#unfinished.note(id, trashedPaths);
    } catch (error) {
      this.#logger.warn("A deletion could not be noted.", { error });
    }
  }

  #cancelTransfers(siteId: string): void {
    const { desktopShell, httpGateway } = this.#services;
    // All sites share the queue, which knows for whom it is at work.
    if (DownloaderQueue.getInstance(httpGateway, serviceDownloadsQueue).siteId === siteId) {
      desktopShell.messages.emit(`downloaderQueue.${serviceDownloadsQueue}.cancel`);
    }
    desktopShell.messages.emit(`${ipcEvents.TARNWELL_PULL_SERVICE.PULL_CANCEL}.${siteId}`);
    desktopShell.messages.emit(`ConnectV2.push.${siteId}.cancel`);
    desktopShell.messages.emit(`Importer.${siteId}.cancel`);
  }

  /** False when the files are still there. The deletion goes on all the same, and people have been told. */
  async #moveToTrash(path: string, site: Site): Promise<boolean> {
    const { desktopShell, siteData } = this.#services;
    if (!existsSync(path)) return true;
    const otherSites = Object.values(siteData.getSites()).filter(({ id }) => id !== site.id);
    const foreignContent = findForeignContent(path, otherSites);
    if (foreignContent) {
      this.#tellLeftFiles(path, site, new Error(`The folder also holds ${foreignContent}.`));
      return false;
    }
    await resetWindowsPermissions(path);
    for (let attempt = 1; ; attempt++) {
      try {
        this.#logger.debug(`Trashing ${path} Attempt number: ${attempt}`);
        await desktopShell.desktop.trashItem(path);
        this.#logger.debug(`Trashed ${path}`);
        return true;
      } catch (error) {
        if (attempt === trashAttempts) {
          this.#tellLeftFiles(path, site, error);
          return false;
        }
        await delay(attempt * trashPauseMs);
      }
    }
  }

  #tellLeftFiles(path: string, { name }: Site, error: unknown): void {
    this.#services.errorHandler.tell({
      title: "Uh-oh! Unable to trash files.",
      text: `The site "${name}" is deleted, but its files are still in ${path}.\n\n${describeReason(error)}`,
      error,
    });
  }

  async #tellFailure(siteId: string, error: unknown): Promise<void> {
    const { errorHandler, sendIPCEvent, siteData, siteProcessManager, siteProgress } = this.#services;
    const site = siteId && siteData.getSite(siteId);
    const needsAdministrator = process.platform === "win32" && hasCode(error, "EPERM");
    if (!site || needsAdministrator) this.#logger.warn("Unable to delete site.", { error });
    if (!site) return;
    sendIPCEvent("updateSiteStatus", siteId, siteProcessManager.hasRunningProcess(site) ? "running" : "halted");
    siteProgress.show(siteId, undefined);
    const text = `${site.name}: ${describeReason(error)}`;
    if (needsAdministrator) await this.showWindowsAdminError();
    else errorHandler.tell({ title: "Uh-oh! Unable to delete site.", text, error });
  }

  /** Not by `siteProgress.during`: the site is stopped on the way, so it can't get back the status that it had. */
  #showDeletion(siteId: string): void {
    const { sendIPCEvent, siteProgress } = this.#services;
    sendIPCEvent("updateSiteStatus", siteId, "deleting");
    siteProgress.show(siteId, "Deleting");
  }

  async #updateHosts(): Promise<void> {
    try {
      await this.#services.hostsFile.maybeUpdate();
    } catch (error) {
      this.#logger.warn("The hosts file still names a deleted site.", { error });
    }
  }
}

/** The folder with the data of its servers. */
function findRunData({ id, paths }: Site): string {
  // It is named after the site, and beside it lie those of all others.
  if (!/^[\w-]+$/.test(id)) throw new Error(`"${id}" can't be the id of a site.`);
  return paths.runData;
}
