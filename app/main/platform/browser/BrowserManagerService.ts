import { setTimeout as delay } from "node:timers/promises";
import { getSettingsRecordName, readSettings } from "../../../shared/constants/settings.ts";
import { isUiAutomationMode } from "../../../shared/helpers/buildChannel.ts";
import { ipcEvents } from "../../../shared/ipc/ipcEvents.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { InstalledBrowser } from "../../../shared/types/InstalledBrowser.ts";
import { runProgram } from "../../../node/commands/runProgram.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";

type Collaborators = Pick<PlatformFloor, "addIpcAsyncListener" | "desktopShell" | "orvelLogger" | "userData">;

/** Returns the protocol and host where a host's pages can be found for the time being, if not under its own name. */
type FindDetour = (hostName: string) => string | undefined;

/** Earlier versions stored these names. They differ between systems. */
const earlierNames: Record<string, Partial<Record<string, string>>> = {
  darwin: { Chrome: "Google Chrome", Firefox: "Firefox", Edge: "Microsoft Edge", Safari: "safari" },
  win32: { Chrome: "chrome", Firefox: "firefox", Edge: "msedge", Safari: "safari" },
  linux: { Chrome: "google-chrome", Firefox: "firefox", Edge: "microsoft-edge", Safari: "safari" },
};

const macStartMs = 900;

/** Opens all web pages that are not the application's own, in the browser that the user has chosen. */
export class BrowserManagerService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  readonly #platform: string;
  /** Browsers that this service has started on macOS and that are still running. */
  readonly #macBrowsers = new Set<string>();
  #findDetour: FindDetour = () => undefined;

  constructor(services: Collaborators, platform: string = process.platform) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "BrowserManagerService" });
    this.#platform = platform;
  }

  listen(): void {
    const { LAUNCH_BROWSER, GET_BROWSERS } = ipcEvents.BROWSER_SERVICES;
    this.#services.addIpcAsyncListener(LAUNCH_BROWSER, (address) => this.openInBrowser(address));
    this.#services.addIpcAsyncListener(GET_BROWSERS, () => this.getAvailableBrowsers());
  }

  followDetours(findDetour: FindDetour): void {
    this.#findDetour = findDetour;
  }

  /** Never rejects. Ignores everything that isn't a web address, since that could start any program. */
  async openInBrowser(siteUrl: string): Promise<boolean> {
    const url = URL.parse(siteUrl);
    if (url?.protocol !== "http:" && url?.protocol !== "https:") {
      this.#logger.warn("This is no web address, so it was not opened.", { protocol: url?.protocol });
      return false;
    }
    const detour = this.#findDetour(url.hostname);
    const address = detour ? [detour, url.pathname, url.search, url.hash].join("") : siteUrl;
    try {
      if (isUiAutomationMode()) this.#services.desktopShell.windows.openOutside(address, { width: 800, height: 600 });
      else await this.#open(address);
      return true;
    } catch (error) {
      this.#logger.warn("No browser could be opened.", { error });
      return false;
    }
  }

  /** Returns the browsers on this computer by name. Searches anew at every call. */
  async getAvailableBrowsers(): Promise<InstalledBrowser[]> {
    return (await this.#findBrowsers()).sort((a, b) => a.name.localeCompare(b.name));
  }

  async #findBrowsers(): Promise<InstalledBrowser[]> {
    if (this.#platform === "darwin") return await (await import("./findMacBrowsers.ts")).findMacBrowsers();
    if (this.#platform === "win32") return await (await import("./findWindowsBrowsers.ts")).findWindowsBrowsers();
    return await (await import("./findLinuxBrowsers.ts")).findLinuxBrowsers();
  }

  async #open(address: string): Promise<void> {
    const { desktop } = this.#services.desktopShell;
    const appId = this.#readChoice();
    if (appId === "Default") return await desktop.openExternal(address);
    try {
      if (this.#platform === "darwin") await this.#startMacBrowser(appId);
      const [, manager, id] = /^(flatpak|snap):(.+)$/.exec(appId) ?? [];
      await desktop.openExternal(address, manager && id ? [manager, "run", id] : [appId]);
    } catch (error) {
      this.#logger.warn(`Failed to open browser "${appId}", falling back to system default`, { error });
      await desktop.openExternal(address);
    }
  }

  #readChoice(): string {
    const { userData } = this.#services;
    const settings = readSettings(userData, "default-apps");
    if (!settings.defaultBrowser) {
      userData.set(getSettingsRecordName("default-apps"), { ...settings, defaultBrowser: "Default" });
      return "Default";
    }
    return earlierNames[this.#platform]?.[settings.defaultBrowser] ?? settings.defaultBrowser;
  }

  /** A browser that is still starting would open a second window for the page. */
  async #startMacBrowser(appId: string): Promise<void> {
    if (this.#macBrowsers.has(appId)) return;
    this.#macBrowsers.add(appId);
    // This program runs until the browser ends.
    runProgram("open", ["-W", "-a", appId])
      .then(() => this.#logger.info("Browser subprocess closed."))
      .catch((error: unknown) => this.#logger.warn("Browser subprocess failed.", { error }))
      .finally(() => this.#macBrowsers.delete(appId));
    await delay(macStartMs);
  }
}
