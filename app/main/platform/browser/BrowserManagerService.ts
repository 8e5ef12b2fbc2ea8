import { ipcEvents } from "../../../shared/ipc/ipcEvents.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { Services } from "../serviceContainer/Services.ts";

type Collaborators = Pick<Services, "addIpcAsyncListener" | "desktopShell" | "orvelLogger">;

/** Returns the protocol and host where a host's pages can be found for the time being, if not under its own name. */
type FindDetour = (hostName: string) => string | undefined;

/** Opens all web pages that are not the application's own. */
export class BrowserManagerService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  #findDetour: FindDetour = () => undefined;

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

  followDetours(findDetour: FindDetour): void {
    this.#findDetour = findDetour;
  }

  /** Opens the address in the system's default browser. Never rejects. */
  async openInBrowser(address: string): Promise<void> {
    try {
      const { hostname = "", pathname, search, hash } = URL.parse(address) ?? {};
      const detour = this.#findDetour(hostname);
      const openAddress = detour ? [detour, pathname, search, hash].join("") : address;
      await this.#services.desktopShell.desktop.openExternal(openAddress);
    } catch (error) {
      this.#logger.warn("No browser could be opened.", { error });
    }
  }
}
