import { isIPv4 } from "node:net";
import { endpoints } from "../../../shared/constants/endpoints.ts";
import { isUiAutomationMode } from "../../../shared/helpers/buildChannel.ts";
import type { Logger } from "../../../shared/logging.ts";
import { isAnalyticsEnabled } from "../analytics/analyticsV2.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";
import { bringForward, openSmallWindow } from "./openSmallWindow.ts";

type Collaborators = Pick<PlatformFloor, "analyticsV2" | "desktopShell" | "httpGateway" | "orvelLogger" | "userData">;

interface UserPreferences {
  tosAcceptedVersionsList?: string[];
}

/** Change this whenever the terms change. Then everyone has to accept them again. */
const currentVersion = "5.2.5";

/** Asks the user to accept the terms of service before the main window opens for the first time. */
export class TosWindowMgr {
  /** While this is true, no other window may open. */
  isBlockingOtherWindows = false;
  readonly #services: Collaborators;
  readonly #logger: Logger;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "TosWindowMgr" });
  }

  /**
   * Resolves as soon as the user has accepted the terms, now or earlier. The window stays open until the caller has
   * opened another one, because the application quits when the last window closes.
   */
  async checkForAcceptedTerms(): Promise<void> {
    if (isUiAutomationMode() || this.#listAcceptedVersions().includes(currentVersion)) return;
    this.isBlockingOtherWindows = true;
    const { promise, resolve } = Promise.withResolvers<void>();
    const decide = (_event: unknown, isAccepted: boolean) => {
      if (isAccepted) resolve();
      else globalThis.tosWindow?.close();
    };
    this.#services.desktopShell.messages.on("user-consent", decide);
    this.show();
    await promise;
    this.#services.desktopShell.messages.off("user-consent", decide);
    this.#rememberAcceptance();
    this.isBlockingOtherWindows = false;
    void this.#trackAcceptance();
  }

  show(): void {
    if (globalThis.tosWindow) {
      bringForward(globalThis.tosWindow);
      return;
    }
    const { desktopShell } = this.#services;
    const height = process.platform === "linux" ? 630 : 563;
    const window = openSmallWindow(desktopShell, { page: "tos", title: "Legal", width: 636, height });
    globalThis.tosWindow = window;
    window.on("closed", () => {
      globalThis.tosWindow = null;
      if (this.isBlockingOtherWindows) desktopShell.app.quit();
    });
  }

  #listAcceptedVersions(): string[] {
    return this.#services.userData.get<UserPreferences>("user-preferences", {}).tosAcceptedVersionsList ?? [];
  }

  /** If the disk is full, the user is asked again at the next start. */
  #rememberAcceptance(): void {
    const { userData } = this.#services;
    const tosAcceptedVersionsList = [...this.#listAcceptedVersions(), currentVersion];
    try {
      userData.set("user-preferences", { ...userData.get<object>("user-preferences", {}), tosAcceptedVersionsList });
    } catch (error) {
      this.#logger.error("The accepted terms could not be stored.", { error });
    }
  }

  async #trackAcceptance(): Promise<void> {
    if (!isAnalyticsEnabled()) return;
    try {
      const response = await this.#services.httpGateway.request(endpoints.publicAddress);
      const ipv4 = (await response.text()).trim();
      if (response.ok && isIPv4(ipv4)) this.#services.analyticsV2.trackEvent("v2_tos_accepted", { ipv4 });
    } catch (error) {
      this.#logger.debug("The public address of this machine is unknown.", { error });
    }
  }
}
