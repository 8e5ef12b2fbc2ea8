import { readSettings } from "../../../shared/constants/settings.ts";
import type { DesktopShell, Preventable, ShellWindow } from "../../../shell/shell.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";

interface Collaborators extends Pick<PlatformFloor, "userData"> {
  desktopShell: Pick<DesktopShell, "tray">;
  showMainWindow: () => void;
  quit: () => void;
  iconPath: string;
  platform?: string;
}

/** On Windows, an icon in the notification area can keep the application running without a window. */
export class SystemTrayManager {
  readonly #collaborators: Collaborators;
  #tray: { destroy(): void } | null = null;

  constructor(collaborators: Collaborators) {
    this.#collaborators = collaborators;
  }

  isEnabled(): boolean {
    const { platform = process.platform, userData } = this.#collaborators;
    return platform === "win32" && readSettings(userData, "system-tray").enabled;
  }

  isActive(): boolean {
    return this.#tray !== null;
  }

  /** Shows or removes the icon, as the user has chosen. */
  sync(): void {
    if (!this.isEnabled()) {
      this.destroy();
      return;
    }
    const { desktopShell, iconPath, quit, showMainWindow } = this.#collaborators;
    this.#tray ??= desktopShell.tray({
      icon: iconPath,
      tooltip: "Orvel",
      menu: [
        { label: "Open Orvel", click: showMainWindow },
        { type: "separator" },
        {
          label: "Quit Orvel",
          click: () => {
            // The question before quitting appears in this window.
            showMainWindow();
            quit();
          },
        },
      ],
    });
  }

  /** Returns whether the window was hidden instead of closed. */
  handleWindowClose(event: Preventable, window: Pick<ShellWindow, "hide">): boolean {
    if (!this.isEnabled() || !this.isActive()) return false;
    event.preventDefault();
    window.hide();
    return true;
  }

  destroy(): void {
    this.#tray?.destroy();
    this.#tray = null;
  }
}
