import { isUiAutomationMode } from "../../../shared/helpers/buildChannel.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";

type Collaborators = Pick<SitesFloor, "appState" | "desktopShell" | "orvelLogger" | "vuzererorServices">;

/** Gives the user an archive with all logs and a description of this machine, to send to support. */
export class SupportService {
  readonly #services: Collaborators;
  readonly #logger: Logger;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "SupportService" });
  }

  listen(): void {
    this.#services.desktopShell.messages.on("supportService:downloadLogs", () => void this.downloadLogs());
  }

  /** Puts the archive into the Downloads folder and opens that. Never rejects. */
  async downloadLogs(): Promise<void> {
    const { app, desktop } = this.#services.desktopShell;
    const downloads = app.getPath("downloads");
    try {
      // Rarely needed, so it is not loaded at start-up.
      const { packLogs } = await import("./packLogs.ts");
      const archive = await packLogs(this.#services, downloads);
      this.#logger.info("Successfully packed logs");
      await desktop
        .announceDownload(archive)
        .catch((error: unknown) => this.#logger.warn("The Dock can't ask for attention.", { error }));
      if (!isUiAutomationMode()) await desktop.openPath(downloads);
    } catch (error) {
      this.#logger.error("Error downloading logs", { error });
    }
  }
}
