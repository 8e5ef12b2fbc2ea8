import { existsSync, readdirSync, renameSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import { SiteServiceRole } from "../../../shared/constants/siteRecords.ts";
import { hasCode } from "../../../shared/helpers/hasCode.ts";
import { toFileName } from "../../../shared/helpers/toFileName.ts";
import type { IpcEvents } from "../../../shared/ipc/messages.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { Blueprint } from "../../../shared/types/Blueprint.ts";
import { captureException } from "../../platform/errorReporting/errorReportingClient.ts";
import { showNotification } from "../../platform/messages/showNotification.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { findSite } from "../../sites/registry/findSite.ts";
import { tellLinkedContent } from "../../sites/siteArchive/tellLinkedContent.ts";
import { writeSiteArchive } from "../../sites/siteArchive/writeSiteArchive.ts";

type Collaborators = Pick<
  SitesFloor,
  | "addIpcAsyncListener"
  | "analyticsV2"
  | "configTemplates"
  | "desktopShell"
  | "errorHandler"
  | "orvelLogger"
  | "sendIPCEvent"
  | "siteChanges"
  | "siteData"
  | "siteDatabase"
  | "siteProcessManager"
  | "siteProgress"
  | "siteQueue"
  | "userData"
  | "vuzererorServices"
  | "wpCli"
>;

type SaveRequest = IpcEvents["blueprintsService:saveBlueprint"][0];

const ending = ".zip";

/**
 * Keeps Blueprints: archives of sites in a folder of their own, from which new sites are made. A record holds what the
 * screens show about them.
 */
export class BlueprintsService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  /** The names of those that are not in the folder yet. */
  readonly #saving = new Set<string>();

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", func: "saveBlueprint" });
  }

  listen(): void {
    const { addIpcAsyncListener, desktopShell } = this.#services;
    desktopShell.messages.on(
      "blueprintsService:saveBlueprint",
      (_event, request: SaveRequest) => void this.saveBlueprint(request),
    );
    desktopShell.messages.on("goToBlueprintPage", () => this.goToBlueprintPage());
    addIpcAsyncListener("blueprintsService:getBlueprints", () => this.getBlueprints());
    addIpcAsyncListener("blueprintsService:renameBlueprint", (names) => this.renameBlueprint(names));
    addIpcAsyncListener("blueprintsService:deleteBlueprint", (name) => this.deleteBlueprint(name));
  }

  goToBlueprintPage(): void {
    this.#services.sendIPCEvent("goToRoute", "/main/blueprints");
  }

  /** Done when the Blueprint is complete. A failure is shown to the user and not thrown. */
  async saveBlueprint({ name, siteId, filter }: SaveRequest): Promise<void> {
    const { analyticsV2, errorHandler, sendIPCEvent, siteData, siteQueue } = this.#services;
    const site = siteData.getSite(siteId);
    const track = analyticsV2.trackEventWithStatus("v2_blueprint_save", {
      name,
      fileExclusionFilter: filter,
      siteServices: site?.getServices(),
    });
    track("start");
    if (!site) return;
    this.#logger.info("Saving Blueprint");
    const fileName = toFileName(name);
    try {
      this.checkForExistingBlueprintName(fileName);
      this.#saving.add(fileName);
      sendIPCEvent("goToRoute", `/main/site-info/${siteId}`);
      await siteQueue
        .run(siteId, () => this.#save(findSite(siteData, siteId), fileName, filter))
        .finally(() => this.#saving.delete(fileName));
    } catch (error) {
      errorHandler.tell({ title: "Uh-oh! Unable to save Blueprint.", error });
      return;
    }
    sendIPCEvent("blueprints:refreshUIState");
    showNotification({
      title: "Blueprint Saved",
      body: `Blueprint successfully saved from ${site.name}`,
      silent: true,
    });
    sendIPCEvent("showSiteBanner", {
      siteID: siteId,
      id: "blueprint-created",
      title: "Blueprint created!",
      variant: "success",
      dismissible: true,
      buttonText: "Go to Blueprints",
      buttonOnClickIPCEvent: "goToBlueprintPage",
    });
    track("success");
  }

  /** One for each archive in the folder, whoever put it there. */
  getBlueprints(): Blueprint[] {
    const details = this.#readDetails();
    const blueprints = this.#listArchives().flatMap((fileName) => {
      const name = fileName.slice(0, -ending.length);
      const lastModified = this._getLastModified(join(this.#folder, fileName));
      return lastModified ? [{ ...details.find((blueprint) => blueprint.name === name), name, lastModified }] : [];
    });
    if (JSON.stringify(blueprints) !== JSON.stringify(details)) this.#storeDetails(blueprints);
    return blueprints;
  }

  /** The user learns of a failure before it reaches the caller. */
  renameBlueprint({ newName, oldName }: { newName: string; oldName: string }): void {
    const { analyticsV2, errorHandler } = this.#services;
    const track = analyticsV2.trackEventWithStatus("v2_blueprint_rename");
    track("start");
    try {
      const name = toFileName(newName);
      this.checkForExistingBlueprintName(name);
      renameSync(this.#findArchive(oldName), this.#getPath(name));
      // A deleted Blueprint may have left its details under the new name.
      const details = this.#readDetails().filter((blueprint) => blueprint.name !== name);
      this.#storeDetails(details.map((blueprint) => (blueprint.name === oldName ? { ...blueprint, name } : blueprint)));
      track("success");
    } catch (error) {
      errorHandler.tell({ title: "Uh-oh! Unable to rename Blueprint.", error });
      throw new Error("Could not rename blueprint.", { cause: error });
    }
  }

  deleteBlueprint(name: string): void {
    const track = this.#services.analyticsV2.trackEventWithStatus("v2_blueprint_delete");
    track("start");
    try {
      rmSync(this.#findArchive(name));
      track("success");
    } catch (error) {
      // The window tells the user.
      this.#logger.error("Could not delete Blueprint", { error, eventId: captureException(error) });
      throw error;
    }
  }

  /** Throws if no Blueprint can get this name, and tells the user why. */
  checkForExistingBlueprintName(name: string): void {
    const { errorHandler } = this.#services;
    if (!name) {
      const error = new Error("A Blueprint needs a name.");
      errorHandler.tell({ title: "Blueprint Name Missing", text: "Please enter a name for the Blueprint.", error });
      throw error;
    }
    if (existsSync(this.#getPath(name)) || this.#saving.has(name)) {
      const error = new Error("Blueprint name taken!");
      const text = `${name} already exists. Please choose a different Blueprint name.`;
      errorHandler.tell({ title: "Blueprint Name Taken", text, error });
      throw error;
    }
  }

  /** Date and time as the user's system writes them. Undefined if there is no such file. */
  _getLastModified(path: string): string | undefined {
    const stats = statSync(path, { throwIfNoEntry: false });
    return stats?.isFile() ? formatTime(stats.mtime) : undefined;
  }

  async #save(site: Site, name: string, filter: string): Promise<void> {
    const { siteProgress, wpCli } = this.#services;
    const outputPath = this.#getPath(name);
    tellLinkedContent(this.#services, site);
    let plugins: Blueprint["plugins"] = null;
    let themes: Blueprint["themes"] = null;
    await siteProgress.during(site.id, "saving", "Saving Blueprint", () =>
      writeSiteArchive(this.#services, site, {
        outputPath,
        filter,
        readDatabase: async () => {
          [plugins, themes] = await Promise.all([wpCli.getPlugins(site), wpCli.getThemes(site)]);
        },
      }),
    );
    const blueprint: Blueprint = {
      name,
      created: formatTime(new Date()),
      lastModified: this._getLastModified(outputPath)!,
      plugins,
      themes,
      phpVersion: site.getSiteServiceByRole(SiteServiceRole.PHP)?.version,
      database: site.getSiteServiceByRole(SiteServiceRole.DATABASE),
      webServer: site.getSiteServiceByRole(SiteServiceRole.HTTP),
      multisite: Boolean(site.multiSite),
      headless: site.getSiteServiceByRole(SiteServiceRole.FRONTEND) !== undefined,
    };
    this.#storeDetails([...this.#readDetails().filter((other) => other.name !== name), blueprint]);
  }

  get #folder(): string {
    return join(processContext.shellPaths!.userDataPath, "blueprints");
  }

  #getPath(name: string): string {
    return join(this.#folder, name + ending);
  }

  /** Looks among the names in the folder, so that none can lead elsewhere. */
  #findArchive(name: string): string {
    if (!this.#listArchives().includes(name + ending)) throw new Error(`There is no Blueprint "${name}".`);
    return this.#getPath(name);
  }

  #listArchives(): string[] {
    try {
      return readdirSync(this.#folder).filter((name) => name.endsWith(ending));
    } catch (error) {
      if (hasCode(error, "ENOENT")) return [];
      throw error;
    }
  }

  #readDetails(): Blueprint[] {
    return this.#services.userData.get<Blueprint[]>("blueprintDetails", []);
  }

  #storeDetails(blueprints: Blueprint[]): void {
    this.#services.userData.set("blueprintDetails", blueprints);
  }
}

function formatTime(date: Date): string {
  return date.toLocaleString(undefined, { dateStyle: "short", timeStyle: "short" });
}
