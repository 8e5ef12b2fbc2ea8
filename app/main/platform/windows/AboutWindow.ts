import type { IpcEvents } from "../../../shared/ipc/messages.ts";
import type { ShellWindow } from "../../../shell/shell.ts";
import type { Services } from "../serviceContainer/Services.ts";
import { ThemeCop } from "../theme/ThemeCop.ts";

type Collaborators = Pick<Services, "desktopShell">;

/** The small window with the version, the terms and the list of third-party software. Only one can be open. */
export class AboutWindow {
  readonly #services: Collaborators;
  #window: ShellWindow | null = null;

  constructor(services: Collaborators) {
    this.#services = services;
  }

  show(): void {
    if (this.#window) {
      if (this.#window.isMinimized()) this.#window.restore();
      this.#window.show();
      this.#window.focus();
      return;
    }
    const { messages, windows } = this.#services.desktopShell;
    const window = windows.open({
      page: "about",
      title: "About",
      width: 320,
      height: 375,
      resizable: false,
      backgroundColor: ThemeCop.getInstance().currentTheme.browserBackgroundColor,
    });
    this.#window = window;
    // Events for all windows only reach the main window.
    const followTheme = (_event: unknown, ...change: IpcEvents["osThemeChange"]) =>
      window.send("osThemeChange", ...change);
    messages.on("osThemeChange", followTheme);
    window.on("closed", () => {
      messages.off("osThemeChange", followTheme);
      this.#window = null;
    });
  }
}
