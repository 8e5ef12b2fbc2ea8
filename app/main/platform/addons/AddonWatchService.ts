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
 * Switches off add-ons that fail while they start, and those whose code never returns. About the latter, the application
 * can't do anything in the main process until its next start. In the main window, it loads the page again.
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
    messages.on("addonWatch:failed", (_event, name: string, reason: string) => this.handleFailure(name, reason));
  }

  onDestroy(): void {
    clearTimeout(this.#timer);
  }

  /** Call this when an add-on has failed while it started. Returns whether it stays on, for its author. */
  handleFailure(name: string, reason: string): boolean {
    const isStaying = this.#hasAuthor();
    if (isStaying) this.#tell(name, "could not start", reason);
    else this.#switchOff(name, "It failed while it was starting.");
    return isStaying;
  }

  #hasAuthor(): boolean {
    return readSettings(this.#services.userData, "addon-development").enabled;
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
    if (!running || this.#hasAuthor()) return;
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
    this.#services.addonInstaller.disable({ name });
    this.#tell(name, "was switched off", `${reason} You can switch it on again under Add-ons.`);
  }

  #tell(name: string, event: string, text: string): void {
    const { appState, desktopShell, errorHandler } = this.#services;
    // Until then, the window can't show anything.
    desktopShell.messages.once("main-window-ready", () => {
      const { productName = name } = appState.getState().addons.find((addon) => addon.name === name) ?? {};
      errorHandler.tell({
        title: `The add-on ${productName} ${event}`,
        text,
        error: new Error(`The add-on ${name} ${event}.`),
      });
    });
  }
}
