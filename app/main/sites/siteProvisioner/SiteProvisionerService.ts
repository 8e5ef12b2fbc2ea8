import { existsSync } from "node:fs";
import { mkdir, readdir, rename, rm } from "node:fs/promises";
import { SiteServiceRole } from "../../../shared/constants/siteRecords.ts";
import { VuzererorServiceSharedUtils } from "../../../shared/helpers/VuzererorServiceSharedUtils.ts";
import type { IpcRequests } from "../../../shared/ipc/messages.ts";
import type { Logger } from "../../../shared/logging.ts";
import { Site } from "../../../shared/models/Site.ts";
import { describeReason } from "../../../node/describeReason.ts";
import { copyDirectory } from "../../../node/files/copyDirectory.ts";
import { Phases } from "../../../node/Phases.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { findSite } from "../registry/findSite.ts";
import { findMissingServer } from "../siteProcesses/findMissingServer.ts";
import { flushSite } from "../siteProcesses/flushSite.ts";
import { requireSiteFolder } from "../siteProcesses/requireSiteFolder.ts";
import { ServerError } from "../siteProcesses/ServerError.ts";
import type { VuzererorService } from "../servicePackages/VuzererorService.ts";
import { WordPressInstaller } from "../wordpress/WordPressInstaller.ts";
import { checkForWinRedists } from "./checkForWinRedists.ts";
import { listMissingPlaces } from "../newSites/listMissingPlaces.ts";
import { findDataFolder } from "../siteDatabase/findDataFolder.ts";
import { OldDatabases } from "../siteDatabase/OldDatabases.ts";
import { replaceForeignTemplates } from "./replaceForeignTemplates.ts";
import { UnfinishedSwaps } from "./UnfinishedSwaps.ts";

type Collaborators = Pick<
  SitesFloor,
  | "addIpcAsyncListener"
  | "configTemplates"
  | "deleteSite"
  | "desktopShell"
  | "errorHandler"
  | "httpGateway"
  | "orvelLogger"
  | "ports"
  | "router"
  | "sendIPCEvent"
  | "siteData"
  | "siteDatabase"
  | "siteProcessManager"
  | "siteProgress"
  | "siteQueue"
  | "userData"
  | "vuzererorServices"
>;

type SwapRequest = Parameters<IpcRequests["SiteProvisionerService:swapService"]>;

/** What comes in the place of the service that a site has for a role. */
interface Replacement {
  role: SiteServiceRole;
  name: string;
  version: string;
}

interface FirstStartOptions {
  /** Fills the site's folder. */
  addContent?: (() => Promise<unknown>) | undefined;
  mayReplaceTemplates?: boolean;
}

interface Swap {
  site: Site;
  /** The same site as it is to be. */
  swapped: Site;
  role: SiteServiceRole;
  /** Null when its package is missing. */
  oldService: VuzererorService | null;
  newService: VuzererorService;
  restartRouter: boolean;
}

/** Makes new sites run for the first time, and exchanges the services of those that have run. */
export class SiteProvisionerService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  readonly #unfinishedSwaps: UnfinishedSwaps;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#unfinishedSwaps = new UnfinishedSwaps(services);
    this.#logger = services.orvelLogger.child({ thread: "main", class: "SiteProvisionerService" });
  }

  listen(): void {
    const { addIpcAsyncListener, desktopShell } = this.#services;
    const swapService = async (...request: SwapRequest) => {
      await this.swapService(...request);
    };
    addIpcAsyncListener("SiteProvisionerService:swapService", swapService);
    desktopShell.messages.on("SiteProvisionerService:swapServiceMain", (_event, ...request: SwapRequest) => {
      void swapService(...request);
    });
  }

  /** Undoes the exchanges that the end of an earlier run has cut short. Never fails. */
  async recover(): Promise<void> {
    await this.#unfinishedSwaps.recover();
  }

  /**
   * For add-ons: makes a site run that has only been registered, and its domain lead to it. When this fails, the site is
   * deleted again, and of its folder the places that are new. A site that has run before stays.
   */
  async provision(site: Site): Promise<void> {
    const { router, siteProcessManager, siteQueue } = this.#services;
    if (siteProcessManager.hasRunningProcess(site)) return;
    await siteQueue.run(site.id, async () => {
      const hasRunBefore = existsSync(findDataFolder(site));
      const newPlaces = hasRunBefore ? [] : listMissingPlaces(site);
      try {
        await this.startNewSite(site, newPlaces);
      } catch (error) {
        if (!hasRunBefore) await this.onProvisionError(site, error, newPlaces);
        throw error;
      }
    });
    await router.restart();
  }

  /**
   * Gives a new site its services and starts them. Meanwhile `addContent` may fill its folder. An imported site may have
   * templates with which our servers don't start: `mayReplaceTemplates` gives it those of the servers' packages then.
   * When this fails, people are told, and whoever makes the site removes it: `newPlaces` are what goes to the trash.
   */
  async startNewSite(
    site: Site,
    newPlaces: string[],
    { addContent, mayReplaceTemplates = false }: FirstStartOptions = {},
  ): Promise<void> {
    await this.#services.siteQueue.run(site.id, async () => {
      // Among files that were there before, nobody could tell later which ones it has added.
      const mayAdd = newPlaces.includes(site.paths.webRoot);
      const content = Promise.allSettled([mayAdd && addContent?.()]);
      try {
        await this.#startServices(site, mayReplaceTemplates);
      } catch (error) {
        await content;
        this.#tellProvisionError(error, newPlaces);
        throw error;
      }
    });
  }

  /** The last step of a new site. Never fails: people are told of a service that does. */
  async finalizeNewSite(site: Site): Promise<void> {
    const { errorHandler, vuzererorServices } = this.#services;
    for (const service of vuzererorServices.getSiteServices(site)) {
      try {
        await service.finalizeNewSite();
      } catch (error) {
        errorHandler.tell({ title: "Uh-oh! Error finalizing new site.", error });
      }
    }
  }

  async createFolders(site: Site): Promise<void> {
    const { webRoot, logs, confTemplates, conf } = site.paths;
    // Whoever steps into a folder while it is open can stay there.
    await mkdir(site.longPath, { recursive: true, mode: 0o700 });
    for (const folder of [webRoot, logs, confTemplates, conf]) await mkdir(folder, { recursive: true });
  }

  /** Templates that the site has brought along stay as they are. */
  async copyConfigTemplates(site: Site): Promise<void> {
    for (const service of this.#services.vuzererorServices.getSiteServices(site)) {
      const { configTemplatePath, siteConfigTemplatePath } = service;
      if (!configTemplatePath) continue;
      const files = existsSync(siteConfigTemplatePath)
        ? await readdir(siteConfigTemplatePath, { recursive: true })
        : [];
      if (files.some((file) => file.endsWith(".hbs"))) continue;
      await copyDirectory(configTemplatePath, siteConfigTemplatePath);
    }
  }

  checkForWinRedists(): Promise<void> {
    return checkForWinRedists(this.#services.errorHandler);
  }

  /** `newPlaces` are those in the site's folder that go to the trash. */
  async onProvisionError(site: Site, error: unknown, newPlaces: string[]): Promise<void> {
    this.#tellProvisionError(error, newPlaces);
    try {
      await this.#services.deleteSite.removeSite(site, newPlaces);
    } catch (removalError) {
      this.#logger.error("A new site that does not work could not be deleted.", { error: removalError });
    }
  }

  #tellProvisionError(error: unknown, newPlaces: string[]): void {
    // The log goes too, so its place would be wrong.
    const reason = error instanceof ServerError ? error.messageWithoutLog : describeReason(error);
    const outcome =
      newPlaces.length > 0 ? "\n\nWhat was made of the new site is removed again. Its logs are in the trash." : "";
    const text = `Error: ${reason}${outcome}`;
    this.#services.errorHandler.tell({ title: "Uh-oh! Unable to provision site.", text, error });
  }

  /**
   * Gives a site another service for a role, or another version of it. Never fails: people are told, the site is put
   * back to what it was, and the answer is false.
   */
  async swapService(
    { id }: Pick<Site, "id">,
    role: SiteServiceRole,
    name: string,
    version: string,
    restartRouter = true,
  ): Promise<boolean> {
    const { errorHandler, siteData, siteQueue, vuzererorServices } = this.#services;
    const replacement = { role, name, version };
    try {
      const site = siteData.getSite(id);
      // The site can go on meanwhile.
      if (site) await vuzererorServices.maybeDownload(withReplacement(site, replacement));
      await siteQueue.run(id, async () => {
        const current = siteData.getSite(id);
        if (current) await this.#swap(current, replacement, restartRouter);
      });
      return true;
    } catch (error) {
      errorHandler.tell({ title: "Uh-oh! Unable to swap services.", error });
      return false;
    }
  }

  async #startServices(site: Site, mayReplaceTemplates: boolean): Promise<void> {
    const { configTemplates, ports, siteProcessManager, siteProgress, vuzererorServices } = this.#services;
    const phases = new Phases(performance.now());
    await vuzererorServices.maybeDownload(site);
    const missingServer = findMissingServer(this.#services, site);
    if (missingServer) throw missingServer;
    phases.done("downloads");

    siteProgress.show(site.id, "Creating Site Folders");
    await this.checkForWinRedists();
    await this.createFolders(site);
    await this.copyConfigTemplates(site);
    const services = vuzererorServices.getSiteServices(site);
    await ports.allocatePorts(
      site,
      Object.fromEntries(services.map(({ serviceName, requiredPorts }) => [serviceName, requiredPorts])),
    );
    siteProgress.show(site.id, "Compiling Service Configs");
    await configTemplates.compileServiceConfigs(site);
    phases.done("folders");

    siteProgress.show(site.id, "Provisioning Services");
    for (const service of services) await service.preprovision();
    phases.done("data");

    siteProgress.show(site.id, "Starting up Site Services");
    await siteProcessManager.startQuietly(site, false).catch(async (error: unknown) => {
      if (!mayReplaceTemplates || globalThis.quitFlags.willQuitApp) throw error;
      await this.#startWithOwnTemplates(site, error);
    });
    for (const service of services) await service.provision();
    phases.done("start");
    this.#logger.info(`The services of a new site run after ${phases.toString()}`, { siteId: site.id });
  }

  /** Fails with the given error when the templates can't be its cause. */
  async #startWithOwnTemplates(site: Site, error: unknown): Promise<void> {
    const { sendIPCEvent, siteProcessManager, vuzererorServices } = this.#services;
    const replaced = await replaceForeignTemplates(vuzererorServices.getSiteServices(site));
    if (replaced.length === 0) throw error;
    this.#logger.warn("The templates of an imported site were replaced.", { siteId: site.id, error });
    await siteProcessManager.startQuietly(site, false);
    const names = replaced.map(({ serviceName }) => describeService(serviceName)).join(", ");
    sendIPCEvent("showSiteBanner", {
      siteID: site.id,
      id: "imported-templates",
      variant: "neutral",
      title: "Heads-up!",
      message: `The servers did not start with the configuration of the archive, so ${names} got a new one. The old one is kept in ${site.paths.confTemplates}.`,
    });
  }

  async #swap(site: Site, replacement: Replacement, restartRouter: boolean): Promise<void> {
    const { httpGateway, sendIPCEvent, siteProcessManager, siteProgress, vuzererorServices } = this.#services;
    const { role, name } = replacement;
    // It would be cut short, and an upgrade may have many more sites to move.
    if (globalThis.quitFlags.willQuitApp) throw new Error("The application is quitting.");
    requireSiteFolder(site);
    const swapped = withReplacement(site, replacement);
    const oldService = vuzererorServices.getSiteServiceByRole(site, role);
    const newService = vuzererorServices.getSiteServiceByRole(swapped, role);
    if (!newService) {
      throw new Error(
        `Service for role "${role}" is not available. Please check that the required services are installed.`,
      );
    }
    const swap: Swap = { site, swapped, role, oldService, newService, restartRouter };
    const wasRunning = siteProcessManager.hasRunningProcess(site);
    await siteProgress.during(site.id, "provisioning", `Starting ${describeService(name)} swap`, async () => {
      try {
        await this.#prepareSwap(swap);
        try {
          await this.#exchange(swap);
        } catch (error) {
          await this.#rollBack(swap, wasRunning);
          throw error;
        }
        // Apache finds its rules in a file that this writes.
        await new WordPressInstaller(swapped, httpGateway)
          .flushPermalinks()
          .catch((error: unknown) => this.#logger.warn("Unable to flush permalinks", { error }));
      } finally {
        const isRunning = siteProcessManager.hasRunningProcess(site);
        siteProcessManager.updateSiteStatus(site, isRunning ? "running" : "stalled");
      }
    });
    sendIPCEvent("siteServiceSwapped", swapped);
  }

  /** Changes nothing of the site yet, but notes how it is. */
  async #prepareSwap(swap: Swap): Promise<void> {
    const { desktopShell, siteDatabase, siteProcessManager } = this.#services;
    const { site, swapped, oldService, newService } = swap;
    const hasDatabases = takesOverDatabases(swap);
    // With the dump, people can still go back if the new server turns out to be a bad choice.
    if (hasDatabases && oldService && siteProcessManager.hasRunningProcess(site)) await siteDatabase.dump(site);
    await this.checkForWinRedists();
    await this.createFolders(swapped);
    if (hasDatabases) await new OldDatabases(site).clearPlace(desktopShell.desktop);
    const oldTemplates =
      oldService && existsSync(oldService.siteConfigTemplatePath) ? findTemplates(oldService) : undefined;
    // From an earlier swap. People may have edited them, so they go to the trash.
    if (oldTemplates && existsSync(oldTemplates.keptPlace))
      await desktopShell.desktop.trashItem(oldTemplates.keptPlace);
    const newTemplates = newService.siteConfigTemplatePath;
    this.#unfinishedSwaps.note(site.id, {
      oldServices: site.services,
      hasDatabases,
      oldTemplates,
      newTemplates: existsSync(newTemplates) ? undefined : newTemplates,
    });
  }

  async #exchange(swap: Swap): Promise<void> {
    const { siteData, siteProcessManager, siteProgress } = this.#services;
    const { site, swapped, oldService, newService, restartRouter } = swap;
    const oldDatabases = takesOverDatabases(swap) ? new OldDatabases(site) : undefined;
    siteData.updateSite(site.id, { services: swapped.services });
    // The site keeps its templates for the old service beside those for the new one.
    if (oldService && existsSync(oldService.siteConfigTemplatePath)) {
      const { place, keptPlace } = findTemplates(oldService);
      await rename(place, keptPlace);
    }
    await this.copyConfigTemplates(swapped);

    await siteProcessManager.stop(site, {});
    await oldDatabases?.keep();
    // PHP does not start when an old socket is in its place.
    if (oldService?.socket) await rm(oldService.socket, { force: true });
    siteProgress.show(site.id, "Provisioning Services");
    await newService.preprovision();
    siteProgress.show(site.id, "Starting up Site Services");
    await siteProcessManager.startQuietly(swapped, restartRouter);
    await siteProcessManager.waitForService(site, newService.serviceName);
    // The start may have given it new ports.
    swapped.services = findSite(siteData, site.id).services;
    await newService.provision();
    // A power failure could otherwise empty the new templates, when nobody knows any more how to undo the exchange.
    await flushSite(site);
    this.#unfinishedSwaps.forget(site.id);
    await oldDatabases
      ?.remove()
      .catch((error: unknown) => this.#logger.warn("A copy of the old databases is left.", { error }));
  }

  async #rollBack({ site, restartRouter }: Swap, mustRun: boolean): Promise<void> {
    const { siteProcessManager } = this.#services;
    try {
      await siteProcessManager.stop(site, {});
      await this.#unfinishedSwaps.undo(site);
      if (mustRun) await siteProcessManager.startQuietly(site, restartRouter);
    } catch (error) {
      this.#logger.error("Not all of a site could be put back.", { error });
    }
  }
}

/** The new service takes over all that the old one has, such as its ports. */
function withReplacement(site: Site, { role, name, version }: Replacement): Site {
  const current = site.getSiteServiceByRole(role);
  const services = { ...site.services, [name]: { role, ...current, version, name } };
  if (current && current.name !== name) delete services[current.name];
  return new Site({ ...site.toJSON(), services });
}

/** Another server, or another version of it, may change the databases so that the old one can't read them any more. */
function takesOverDatabases({ role, oldService, newService }: Swap): boolean {
  const isSameServer =
    oldService?.serviceName === newService.serviceName && oldService.binVersion === newService.binVersion;
  return role === SiteServiceRole.DATABASE && !isSameServer;
}

function findTemplates({ siteConfigTemplatePath, binVersion }: VuzererorService): { place: string; keptPlace: string } {
  return { place: siteConfigTemplatePath, keptPlace: `${siteConfigTemplatePath}-${binVersion}` };
}

const describeService = (name: string) => VuzererorServiceSharedUtils.capitalizeServiceName(name);
