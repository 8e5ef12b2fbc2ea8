import { ipcEvents } from "../../../shared/ipc/ipcEvents.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { Services } from "../serviceContainer/Services.ts";

type Collaborators = Pick<Services, "addIpcAsyncListener" | "desktopShell" | "orvelLogger">;

/** Opens all web pages that are not the application's own. */
export class BrowserManagerService {
  readonly #services: Collaborators;
  readonly #logger: Logger;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "BrowserManagerService" });
  }

  listen(): void {
    // Windows don't wait until the browser has opened.
    this.#services.addIpcAsyncListener(ipcEvents.BROWSER_SERVICES.LAUNCH_BROWSER, (address) => {
      void this.openInBrowser(address);
    });
  }

  /** Opens the address in the system's default browser. Never rejects. */
  async openInBrowser(address: string): Promise<void> {
    try {
      await this.#services.desktopShell.desktop.openExternal(address);
    } catch (error) {
      this.#logger.warn("No browser could be opened.", { error });
    }
  }
}
