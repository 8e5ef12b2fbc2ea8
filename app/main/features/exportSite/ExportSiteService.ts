import { isAbsolute } from "node:path";
import { describeReason } from "../../../node/describeReason.ts";
import { formatHomePath } from "../../../shared/helpers/formatHomePath.ts";
import type { IpcEvents } from "../../../shared/ipc/messages.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { findSite } from "../../sites/registry/findSite.ts";
import { tellLinkedContent } from "../../sites/siteArchive/tellLinkedContent.ts";
import { removeUnfinishedArchives, writeSiteArchive } from "../../sites/siteArchive/writeSiteArchive.ts";

type Collaborators = Pick<
  SitesFloor,
  | "analyticsV2"
  | "configTemplates"
  | "desktopShell"
  | "errorHandler"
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

type ExportRequest = IpcEvents["exportSite"][0];

/** Exports sites to zip archives. */
export class ExportSiteService {
  readonly #services: Collaborators;

  constructor(services: Collaborators) {
    this.#services = services;
  }

  listen(): void {
    const { messages } = this.#services.desktopShell;
    messages.on("exportSite", (_event, request: ExportRequest) => void this.exportSite(request));
  }

  /** Deletes the halves of archives that are left when even the worker could not do so, as after a power failure. */
  async recover(): Promise<void> {
    await removeUnfinishedArchives(this.#services);
  }

  /** Done when the archive is complete. A failure is shown to the user and not thrown. */
  async exportSite(request: ExportRequest): Promise<void> {
    if (!request.site) throw new Error("Site not provided for export.");
    const { filter, site } = request;
    const { id, name } = site;
    const { analyticsV2, errorHandler, sendIPCEvent, siteData, siteProgress, siteQueue } = this.#services;
    const showSite = () => sendIPCEvent("goToRoute", `/main/site-info/${id}`);
    const track = analyticsV2.trackEventWithStatus("v2_site_export", { exclusionPattern: filter });
    track("start");
    try {
      const outputPath = toArchivePath(request.outputPath);
      showSite();
      await siteQueue.run(id, async () => {
        // The window's copy may be out of date.
        const current = findSite(siteData, id);
        // People may be on another page when a large site is done.
        tellLinkedContent(this.#services, current);
        await siteProgress.during(id, "exporting", "Exporting site", () =>
          writeSiteArchive(this.#services, current, { outputPath, filter }),
        );
        // Once more: the window may only have opened the site's page, which shows it, after the first time.
        tellLinkedContent(this.#services, current);
      });
      track("success");
      const title = `Successfully Exported ${name}`;
      const place = process.platform === "darwin" ? "Finder" : "its folder";
      sendIPCEvent("revealInFinderNotification", title, `Click to reveal .zip in ${place}.`, outputPath, true);
    } catch (error) {
      track("failure");
      showSite();
      errorHandler.tell({
        title: "Error!",
        text: `There was an error exporting ${name}.\n\n${describeReason(error)}\n\nPlease check orvel-vuzereror.log for more information.`,
        error,
      });
    }
  }
}

/** With a relative path, the worker would write the archive next to the application. */
function toArchivePath(outputPath: string): string {
  const path = formatHomePath(outputPath);
  if (!isAbsolute(path)) throw new Error(`An archive can't be written to "${outputPath}".`);
  return path.endsWith(".zip") ? path : `${path}.zip`;
}
