import { once } from "node:events";
import { existsSync } from "node:fs";
import { isAbsolute } from "node:path";
import { fileURLToPath } from "node:url";
import { formatHomePath } from "../../../shared/helpers/formatHomePath.ts";
import type { IpcEvents } from "../../../shared/ipc/messages.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { workerFork } from "../../platform/workers/workerFork.ts";
import type { Services } from "../../platform/serviceContainer/Services.ts";
import { findSite } from "../../sites/registry/findSite.ts";

type Collaborators = Pick<
  Services,
  | "analyticsV2"
  | "desktopShell"
  | "errorHandler"
  | "sendIPCEvent"
  | "siteData"
  | "siteProgress"
  | "siteQueue"
  | "vuzererorServices"
>;

type ExportRequest = IpcEvents["exportSite"][0];

/** Dumps the database and writes the archive. This file is still to come, and until then exports fail. */
const exportWorkerPath = fileURLToPath(new URL("../exporter/workers/exportSiteWorker.ts", import.meta.url));

/** Exports sites to zip archives, each in a worker of its own. */
export class ExportSiteService {
  readonly #services: Collaborators;
  readonly #workerPath: string;

  constructor(services: Collaborators, workerPath = exportWorkerPath) {
    this.#services = services;
    this.#workerPath = workerPath;
  }

  listen(): void {
    this.#services.desktopShell.messages.on(
      "exportSite",
      (_event, request: ExportRequest) => void this.exportSite(request),
    );
  }

  /** Done when the archive is complete. A failure is shown to the user and not thrown. */
  async exportSite(request: ExportRequest): Promise<void> {
    if (!request.site) throw new Error("Site not provided for export.");
    const { id, name } = request.site;
    const { analyticsV2, errorHandler, sendIPCEvent, siteData, siteQueue } = this.#services;
    const showSite = () => sendIPCEvent("goToRoute", `/main/site-info/${id}`);
    const track = analyticsV2.trackEventWithStatus("v2_site_export", { exclusionPattern: request.filter });
    track("start");
    try {
      const path = toArchivePath(request.outputPath);
      showSite();
      // The window's copy of the site may be out of date.
      await siteQueue.run(id, () => this.#export(findSite(siteData, id), path, request.filter));
      track("success");
      const title = `Successfully Exported ${name}`;
      sendIPCEvent("revealInFinderNotification", title, "Click to reveal .zip in Finder.", path, true);
    } catch (error) {
      track("failure");
      showSite();
      errorHandler.tell({
        title: "Error!",
        text: `There was an error exporting ${name}.\n\nPlease check orvel-vuzereror.log for more information.`,
        error,
      });
    }
  }

  async #export(site: Site, outputPath: string, filter: string): Promise<void> {
    const { siteProgress, vuzererorServices } = this.#services;
    await siteProgress.during(site.id, "exporting", "Exporting site", async () => {
      const service = vuzererorServices.getSiteServiceByRole(site, "db");
      if (!service?.bin?.mysqldump) throw new Error("Could not find mysqldump executable for this site.");
      const { bin, configPath } = service;
      await this.#runWorker({ filter, site, outputPath, mysqlDumpPath: bin.mysqldump, dbConfigPath: configPath });
    });
  }

  async #runWorker(job: object): Promise<void> {
    if (!existsSync(this.#workerPath)) throw new Error("This version of Orvel can't export sites yet.");
    const worker = workerFork(this.#workerPath);
    if (!worker) throw new Error("The export could not be started.");
    worker.send(job);
    // Unlike `exit`, `close` comes after the worker's last message.
    const [code] = (await once(worker, "close")) as [number | null];
    if (code !== 0) throw new Error("Non-zero result when attempting to export site.");
  }
}

/** With a relative path, the worker would write the archive next to the application. */
function toArchivePath(outputPath: string): string {
  const path = formatHomePath(outputPath);
  if (!isAbsolute(path)) throw new Error(`An archive can't be written to "${outputPath}".`);
  return path.endsWith(".zip") ? path : `${path}.zip`;
}
