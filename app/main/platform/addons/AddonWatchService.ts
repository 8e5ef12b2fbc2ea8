import { readSettings } from "../../../shared/constants/settings.ts";
import { watchAddonCode } from "../../../shared/hooks/addonCode.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";

type Collaborators = Pick<
  PlatformFloor,
  "addonInstaller" | "appState" | "desktopShell" | "errorHandler" | "orvelLogger" | "userData"
>;

/** Contains the add-on whose code runs in the main process right now. */
const record = "running-addon";
const patienceMs = 10_000;

/**
 * Switches off add-ons whose code never returns. In the main process, the application can't do anything about it until
 * its next start. In the main window, it loads the page again.
 */
export class AddonWatchService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  /** What runs in the main window. */
  #running: object | null = null;
  #timer: NodeJS.Timeout | undefined;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "AddonWatchService" });
  }

  listen(): void {
    const { messages } = this.#services.desktopShell;
    try {
      this.#switchOffBlocked();
    } catch (error) {
      this.#logger.error("An add-on that blocked the last start could not be switched off.", { error });
    }
    watchAddonCode((name) => this.#remember(name));
    messages.handle("addonWatch:connect", () => true);
    messages.on("addonWatch:running", (_event, name: string | null) => this.#follow(name));
  }

  onDestroy(): void {
    clearTimeout(this.#timer);
  }

  #switchOffBlocked(): void {
    const { userData } = this.#services;
    const blocked = userData.get<{ name: string } | null>(record, null);
    if (!blocked) return;
    userData.remove(record);
    this.#switchOff(blocked.name, "Orvel had to end while the code of this add-on was running.");
  }

  #remember(name: string | null): void {
    const { userData } = this.#services;
    try {
      if (name === null) userData.remove(record);
      else userData.set(record, { name });
    } catch (error) {
      // Add-ons work without this, for example while the disk is full.
      this.#logger.debug("The running add-on could not be noted.", { error });
    }
  }

  #follow(name: string | null): void {
    clearTimeout(this.#timer);
    const running = name === null ? null : { name };
    this.#running = running;
    // Authors stop their code in the debugger.
    if (!running || readSettings(this.#services.userData, "addon-development").enabled) return;
    this.#timer = setTimeout(() => {
      // If this process was busy itself, the window's next message may be waiting. It is read before this runs.
      setImmediate(() => {
        if (this.#running !== running) return;
        this.#running = null;
        this.#switchOff(running.name, "It kept Orvel’s window from answering.");
        globalThis.mainWindow?.restart();
      });
    }, patienceMs);
  }

  #switchOff(name: string, reason: string): void {
    const { addonInstaller, appState, desktopShell, errorHandler } = this.#services;
    addonInstaller.disable({ name });
    // While the window doesn't answer, it can't show anything.
    desktopShell.messages.once("main-window-ready", () => {
      const { productName = name } = appState.getState().addons.find((addon) => addon.name === name) ?? {};
      errorHandler.tell({
        title: `The add-on ${productName} was switched off`,
        text: `${reason} You can switch it on again under Add-ons.`,
        error: new Error(`The code of the add-on ${name} has not returned.`),
      });
    });
  }
}
