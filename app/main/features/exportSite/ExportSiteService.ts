import { once } from "node:events";
import { existsSync } from "node:fs";
import { isAbsolute } from "node:path";
import { fileURLToPath } from "node:url";
import { formatHomePath } from "../../../shared/helpers/formatHomePath.ts";
import type { IpcEvents } from "../../../shared/ipc/messages.ts";
import type { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { workerFork } from "../../platform/workers/workerFork.ts";
import { analyticsV2 } from "../../platform/analytics/analyticsV2.ts";
import type { Services } from "../../platform/serviceContainer/Services.ts";
import { findSite } from "../../sites/registry/findSite.ts";

type Collaborators = Pick<
  Services,
  | "desktopShell"
  | "orvelLogger"
  | "sendIPCEvent"
  | "siteData"
  | "siteProcessManager"
  | "siteQueue"
  | "vuzererorServices"
>;

type ExportRequest = IpcEvents["exportSite"][0];

/** Dumps the database and writes the archive. Until it is there, an export fails. */
const exportWorkerPath = fileURLToPath(new URL("../exporter/workers/exportSiteWorker.ts", import.meta.url));

/** Has sites written to archives, each by a worker of its own. */
export class ExportSiteService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  readonly #analytics: Pick<typeof analyticsV2, "trackEventWithStatus">;
  readonly #workerPath: string;

  constructor(
    services: Collaborators,
    analytics: Pick<typeof analyticsV2, "trackEventWithStatus"> = analyticsV2,
    workerPath = exportWorkerPath,
  ) {
    this.#services = services;
    this.#analytics = analytics;
    this.#workerPath = workerPath;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "ExportSiteService" });
  }

  listen(): void {
    this.#services.desktopShell.messages.on(
      "exportSite",
      (_event, request: ExportRequest) => void this.exportSite(request),
    );
  }

  /** Done when the archive is whole, or when the user has been told that there is none. */
  async exportSite(request: ExportRequest): Promise<void> {
    if (!request.site) throw new Error("Site not provided for export.");
    const { id, name } = request.site;
    const { desktopShell, siteData, siteQueue } = this.#services;
    const track = this.#analytics.trackEventWithStatus("v2_site_export", { exclusionPattern: request.filter });
    track("start");
    try {
      const path = toArchivePath(request.outputPath);
      this.#showSite(id);
      // What a window knows of a site may be old.
      await siteQueue.run(id, () => this.#export(findSite(siteData, id), path, request.filter));
      track("success");
      this.#announce(
        "revealInFinderNotification",
        `Successfully Exported ${name}`,
        "Click to reveal .zip in Finder.",
        path,
        true,
      );
    } catch (error) {
      this.#logger.error("Unable to export site.", { error });
      track("failure");
      this.#showSite(id);
      desktopShell.dialogs.showErrorBox(
        "Error!",
        `There was an error exporting ${name}.\n\nPlease check orvel-vuzereror.log for more information.`,
      );
    }
  }

  async #export(site: Site, outputPath: string, filter: string): Promise<void> {
    const status = this.#services.siteProcessManager.getSiteStatus(site);
    this.#announce("updateSiteStatus", site.id, "exporting");
    this.#announce("updateSiteMessage", site.id, { label: "Exporting site", stripes: true });
    try {
      const service = this.#services.vuzererorServices.getSiteServiceByRole(site, "db");
      if (!service?.bin?.mysqldump) throw new Error("Could not find mysqldump executable for this site.");
      const { bin, configPath } = service;
      await this.#runWorker({ filter, site, outputPath, mysqlDumpPath: bin.mysqldump, dbConfigPath: configPath });
    } finally {
      this.#announce("updateSiteMessage", site.id, null);
      this.#announce("updateSiteStatus", site.id, status);
    }
  }

  async #runWorker(job: object): Promise<void> {
    if (!existsSync(this.#workerPath)) throw new Error("This version of Orvel can't export sites yet.");
    const worker = workerFork(this.#workerPath);
    if (!worker) throw new Error("The export could not be started.");
    worker.send(job);
    // Unlike `exit`, it comes after the last message.
    const [code] = (await once(worker, "close")) as [number | null];
    if (code !== 0) throw new Error("Non-zero result when attempting to export site.");
  }

  #showSite(siteId: string): void {
    this.#announce("goToRoute", `/main/site-info/${siteId}`);
  }

  /** Whoever acts on the news waits for its turn. */
  readonly #announce: typeof sendIPCEvent = (channel, ...args) =>
    this.#services.siteQueue.runOutside(() => this.#services.sendIPCEvent(channel, ...args));
}

/** The worker would put the archive beside the application if the path were not whole. */
function toArchivePath(outputPath: string): string {
  const path = formatHomePath(outputPath);
  if (!isAbsolute(path)) throw new Error(`An archive can't be written to "${outputPath}".`);
  return path.endsWith(".zip") ? path : `${path}.zip`;
}
