import { execFileSync } from "node:child_process";
import { isUiAutomationMode } from "../../shared/helpers/buildChannel.ts";
import type { DesktopShell, ShellWindow } from "../../shell/shell.ts";
import type { Services } from "./Services.ts";
import type { ThemeCop } from "../platform/theme/ThemeCop.ts";
import { bringForward } from "../platform/windows/openSmallWindow.ts";
import type { SystemTrayManager } from "../platform/windows/SystemTrayManager.ts";
import type { TosWindowMgr } from "../platform/windows/TosWindowMgr.ts";
import type { QuitSequence } from "./QuitSequence.ts";

interface Collaborators {
  analyticsV2: Services["analyticsV2"];
  appMenu: Services["appMenu"];
  desktopShell: DesktopShell;
  themeCop: ThemeCop;
  quitSequence: QuitSequence;
  systemTray: SystemTrayManager;
  tosWindowMgr: TosWindowMgr;
}

export class MainWindow {
  readonly #analytics: Services["analyticsV2"];
  readonly #appMenu: Services["appMenu"];
  readonly #desktopShell: DesktopShell;
  readonly #themeCop: ThemeCop;
  readonly #quitSequence: QuitSequence;
  readonly #systemTray: SystemTrayManager;
  readonly #tosWindowMgr: TosWindowMgr;
  #hasCheckedMacOs = false;

  constructor(collaborators: Collaborators) {
    this.#analytics = collaborators.analyticsV2;
    this.#appMenu = collaborators.appMenu;
    this.#desktopShell = collaborators.desktopShell;
    this.#themeCop = collaborators.themeCop;
    this.#quitSequence = collaborators.quitSequence;
    this.#systemTray = collaborators.systemTray;
    this.#tosWindowMgr = collaborators.tosWindowMgr;
  }

  /** Until the terms are accepted, this shows them instead. */
  open(): void {
    if (this.#tosWindowMgr.isBlockingOtherWindows) {
      this.#tosWindowMgr.show();
      return;
    }
    // By now, add-ons are loaded that may change the menu.
    this.#appMenu.initMenu();
    const window = this.#desktopShell.windows.open({
      page: "app",
      title: "Orvel",
      width: 1200,
      height: 800,
      minWidth: 1000,
      minHeight: 650,
      resizable: true,
      backgroundColor: this.#themeCop.currentTheme.browserBackgroundColor,
      rememberBoundsAs: "main",
      menuBar: true,
    });
    globalThis.mainWindow = window;
    window.on("close", (event) => this.#handleClose(window, event));
    if (process.platform === "darwin") window.on("show", () => this.#warnOfOldMacOs(window));
    window.on("minimize", () => this.#analytics.trackEvent("v2_app_minimize"));
    window.on("closed", () => {
      globalThis.mainWindow = null;
      // Smaller windows such as About must not keep the application running.
      if (process.platform !== "darwin") for (const other of this.#desktopShell.windows.all()) other.close();
    });
  }

  /** Brings the window to the front, or opens it if there is none. */
  show(): void {
    const window = globalThis.mainWindow;
    if (window) bringForward(window);
    else if (globalThis.appReady) this.open();
  }

  #warnOfOldMacOs(window: ShellWindow): void {
    if (this.#hasCheckedMacOs || isUiAutomationMode()) return;
    this.#hasCheckedMacOs = true;
    const version = execFileSync("/usr/bin/sw_vers", ["-productVersion"], { encoding: "utf8", timeout: 5000 }).trim();
    if (Number.parseInt(version, 10) >= 12) return;
    void this.#desktopShell.dialogs.showMessageBox(window, {
      title: "macOS Version",
      message: `Your macOS version (${version}) is not compatible with Orvel. Please update to macOS 12.0 or newer.`,
      buttons: ["OK"],
    });
  }

  #handleClose(window: ShellWindow, event: { preventDefault(): void }): void {
    if (process.platform === "darwin" && !globalThis.quitFlags.willQuitApp) {
      event.preventDefault();
      window.hide();
    } else if (!globalThis.quitFlags.willQuitApp && this.#systemTray.handleWindowClose(event, window)) {
      return;
    } else if (this.#quitSequence.question()) {
      // Keep the window open to show the question. Without a question, closing the last window quits.
      event.preventDefault();
      this.#desktopShell.app.quit();
    }
  }
}
