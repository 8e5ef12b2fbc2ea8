import { readSettings } from "../../../shared/constants/settings.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";

type Collaborators = Pick<PlatformFloor, "desktopShell" | "userData">;

/** Developer tools and reloading for people who write add-ons. The setting is read on every use. */
export class AddonDevelopment {
  readonly #services: Collaborators;
  readonly #shortcuts: Record<string, () => void>;

  constructor(services: Collaborators, platform: string = process.platform) {
    this.#services = services;
    const openDevTools = () => this.openDevTools();
    const refresh = () => this.refresh();
    this.#shortcuts = {
      ...(platform !== "darwin" && { "Ctrl+Shift+I": openDevTools }),
      F12: openDevTools,
      "CmdOrCtrl+R": refresh,
      F5: refresh,
    };
  }

  isEnabled(): boolean {
    return readSettings(this.#services.userData, "addon-development").enabled;
  }

  listen(): void {
    this.init();
  }

  /** Call this whenever the setting has changed. */
  init(): void {
    const { shortcuts } = this.#services.desktopShell;
    for (const [accelerator, act] of Object.entries(this.#shortcuts)) {
      shortcuts.unregister(accelerator);
      if (this.isEnabled()) shortcuts.register(accelerator, act);
    }
  }

  openDevTools(): void {
    if (this.isEnabled()) this.#services.desktopShell.windows.focused()?.openDevTools();
  }

  refresh(): void {
    if (this.isEnabled()) this.#services.desktopShell.windows.focused()?.reload();
  }
}
