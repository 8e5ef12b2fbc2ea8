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
import type { Services } from "../../platform/serviceContainer/Services.ts";
import { findSite } from "../registry/findSite.ts";
import { requireSiteFolder } from "../siteProcesses/requireSiteFolder.ts";
import type { VuzererorService } from "../vuzererorServices/VuzererorService.ts";
import { WordPressInstaller } from "../wordpress/WordPressInstaller.ts";
import { checkForWinRedists } from "./checkForWinRedists.ts";
import { listMissingPlaces } from "./listMissingPlaces.ts";
import { OldDatabases } from "./OldDatabases.ts";

type Collaborators = Pick<
  Services,
  | "addIpcAsyncListener"
  | "configTemplates"
  | "deleteSite"
  | "desktopShell"
  | "errorHandler"
  | "hostsFile"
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
  | "vuzererorServices"
>;

type SwapRequest = Parameters<IpcRequests["SiteProvisionerService:swapService"]>;

/** What comes in the place of the service that a site has for a role. */
interface Replacement {
  role: SiteServiceRole;
  name: string;
  version: string;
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
  /** The steps that put everything back, to be taken from the last one to the first. */
  undoSteps: (() => unknown)[];
}

/** No site works without these. */
const neededRoles: unknown[] = [SiteServiceRole.PHP, SiteServiceRole.DATABASE, SiteServiceRole.HTTP];

/** Makes new sites run for the first time, and exchanges the services of those that have run. */
export class SiteProvisionerService {
  readonly #services: Collaborators;
  readonly #logger: Logger;

  constructor(services: Collaborators) {
    this.#services = services;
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

  /** Makes a site run that has just been registered, and its domain lead to it. Fails as `startNewSite` does. */
  async provision(site: Site): Promise<void> {
    await this.startNewSite(site, listMissingPlaces(site));
    await this.openDomain();
  }

  /**
   * Gives a new site its services and starts them. Meanwhile `addContent` may fill its folder. When this fails, the site
   * is deleted again, and of its folder the places that are new.
   */
  async startNewSite(site: Site, newPlaces: string[], addContent?: () => Promise<unknown>): Promise<void> {
    await this.#services.siteQueue.run(site.id, async () => {
      // Among files that were there before, nobody could tell later which ones it has added.
      const mayAdd = newPlaces.includes(site.paths.webRoot);
      const content = Promise.allSettled([mayAdd && addContent?.()]);
      try {
        await this.#startServices(site);
      } catch (error) {
        await content;
        await this.onProvisionError(site, error, newPlaces);
        throw error;
      }
    });
  }

  /** Done when browsers find the running sites under their domains, or when people did not want that. Never fails. */
  async openDomain(): Promise<void> {
    const { errorHandler, hostsFile, router } = this.#services;
    try {
      await router.restart();
      // The restart has asked for this update too, but does not wait for it.
      if (!globalThis.localhostRouting) await hostsFile.maybeUpdate();
    } catch (error) {
      errorHandler.tell({ title: "Uh-oh! Unable to open the domain of the new site.", error });
    }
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
    for (const folder of [site.longPath, webRoot, logs, confTemplates, conf]) await mkdir(folder, { recursive: true });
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
    const { deleteSite, errorHandler } = this.#services;
    errorHandler.tell({
      title: "Uh-oh! Unable to provision site.",
      text: `Error: ${describeReason(error)}\n\nWhat was made of the new site goes to the trash, its logs too.`,
      error,
    });
    try {
      await deleteSite.removeSite(site, newPlaces);
    } catch (removalError) {
      this.#logger.error("A new site that does not work could not be deleted.", { error: removalError });
    }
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

  async #startServices(site: Site): Promise<void> {
    const { configTemplates, ports, siteProcessManager, siteProgress, vuzererorServices } = this.#services;
    const phases = new Phases(performance.now());
    await vuzererorServices.maybeDownload(site);
    const missing = vuzererorServices.getMissingServices(site).find(({ role }) => neededRoles.includes(role));
    if (missing) throw new Error(`${describeService(missing.name!)} ${missing.version} is not available.`);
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
    await siteProcessManager.startQuietly(site, false);
    for (const service of services) await service.provision();
    phases.done("start");
    this.#logger.info(`The services of a new site run after ${phases.toString()}`, { siteId: site.id });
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
    const undoSteps: Swap["undoSteps"] = [];
    await siteProgress.during(site.id, "provisioning", `Starting ${describeService(name)} swap`, async () => {
      try {
        await this.#exchange({ site, swapped, role, oldService, newService, restartRouter, undoSteps });
        // Apache finds its rules in a file that this writes.
        await new WordPressInstaller(swapped, httpGateway)
          .flushPermalinks()
          .catch((error: unknown) => this.#logger.warn("Unable to flush permalinks", { error }));
      } catch (error) {
        await this.#rollBack(undoSteps);
        throw error;
      } finally {
        const isRunning = siteProcessManager.hasRunningProcess(site);
        siteProcessManager.updateSiteStatus(site, isRunning ? "running" : "stalled");
      }
    });
    sendIPCEvent("siteServiceSwapped", swapped);
  }

  async #exchange(swap: Swap): Promise<void> {
    const { desktopShell, siteData, siteDatabase, siteProcessManager, siteProgress } = this.#services;
    const { site, swapped, role, oldService, newService, restartRouter, undoSteps } = swap;
    const wasRunning = siteProcessManager.hasRunningProcess(site);
    const oldDatabases =
      role === SiteServiceRole.DATABASE && !isSameServer(oldService, newService) ? new OldDatabases(site) : undefined;
    // With the dump, people can still go back if the new server turns out to be a bad choice.
    if (oldDatabases && oldService && wasRunning) await siteDatabase.dump(site);
    await this.checkForWinRedists();
    await this.createFolders(swapped);
    undoSteps.push(() => siteData.updateSite(site.id, { services: site.services }));
    siteData.updateSite(site.id, { services: swapped.services });
    await this.#exchangeTemplates(swap);

    if (wasRunning) undoSteps.unshift(() => siteProcessManager.startQuietly(site, restartRouter));
    await siteProcessManager.stop(site, {});
    await oldDatabases?.keep(desktopShell.desktop);
    undoSteps.push(async () => {
      await siteProcessManager.stop(site, {});
      await oldDatabases?.putBack();
    });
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
    await oldDatabases
      ?.remove()
      .catch((error: unknown) => this.#logger.warn("A copy of the old databases is left.", { error }));
  }

  /** Keeps the site's templates for the old service beside those for the new one. */
  async #exchangeTemplates({ swapped, oldService, newService, undoSteps }: Swap): Promise<void> {
    if (oldService && existsSync(oldService.siteConfigTemplatePath)) {
      const templates = oldService.siteConfigTemplatePath;
      const keptTemplates = `${templates}-${oldService.binVersion}`;
      // From an earlier swap. People may have edited them, so they go to the trash.
      if (existsSync(keptTemplates)) await this.#services.desktopShell.desktop.trashItem(keptTemplates);
      await rename(templates, keptTemplates);
      undoSteps.push(() => rename(keptTemplates, templates));
    }
    const newTemplates = newService.siteConfigTemplatePath;
    if (!existsSync(newTemplates)) undoSteps.push(() => rm(newTemplates, { recursive: true, force: true }));
    await this.copyConfigTemplates(swapped);
  }

  async #rollBack(steps: (() => unknown)[]): Promise<void> {
    for (const step of steps.toReversed()) {
      try {
        await step();
      } catch (error) {
        this.#logger.error("Not all of a site could be put back.", { error });
      }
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

/** Whether both read and write the same data. */
function isSameServer(one: VuzererorService | null, other: VuzererorService): boolean {
  return one?.serviceName === other.serviceName && one.binVersion === other.binVersion;
}

const describeService = (name: string) => VuzererorServiceSharedUtils.capitalizeServiceName(name);
