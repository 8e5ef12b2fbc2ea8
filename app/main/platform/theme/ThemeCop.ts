import { getSettingsRecordName, type SettingsStore } from "../../../shared/constants/settings.ts";
import {
  getDefaultThemeChoice,
  type Theme,
  type ThemeChoice,
  type ThemeName,
  themes,
} from "../../../shared/constants/themes.ts";
import type { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { DesktopShell } from "../../../shell/shell.ts";

interface Collaborators {
  userData: SettingsStore & { set(name: string, data: object): unknown };
  sendIPCEvent: typeof sendIPCEvent;
  theme: DesktopShell["theme"];
  platform?: NodeJS.Platform;
}

declare global {
  /** Windows also read the theme from here. */
  var ThemeCop: ThemeCop | undefined;
}

const recordName = getSettingsRecordName("theme-appearance");

function isThemeName(name: string): name is ThemeName {
  return Object.hasOwn(themes, name);
}

/** Manages the current theme. The user chooses it, and may choose to follow the system. */
export class ThemeCop {
  readonly themes = themes;
  readonly defaultTheme: ThemeChoice;
  currentThemeName: ThemeName | null = null;
  currentTheme: Theme = themes["theme--light"];
  lastThemeName: ThemeName | null = null;
  readonly #collaborators: Collaborators;
  readonly #isMacOs: boolean;

  constructor(collaborators: Collaborators) {
    const { platform = process.platform } = collaborators;
    this.#collaborators = collaborators;
    this.#isMacOs = platform === "darwin";
    this.defaultTheme = getDefaultThemeChoice(platform);
  }

  /** Creates the application's only instance and applies the theme. */
  static start(collaborators: Collaborators): ThemeCop {
    const themeCop = new ThemeCop(collaborators);
    globalThis.ThemeCop = themeCop;
    themeCop.listenForThemeChanges();
    themeCop.determineAndApplyTheme();
    return themeCop;
  }

  static getInstance(): ThemeCop {
    if (!globalThis.ThemeCop) throw new Error("ThemeCop needs to be initialized within main before renderer.");
    return globalThis.ThemeCop;
  }

  /** Applies the stored choice. If this changes the theme, all windows and services are notified. */
  determineAndApplyTheme(): void {
    let choice = this.#readSetting().themeName;
    if (!isThemeName(choice)) {
      this.resetThemeToDefault();
      choice = this.defaultTheme;
    }
    const name = choice === "auto" ? this.determineAutoTheme() : choice;
    if (name === this.currentThemeName) return;

    this.lastThemeName = this.currentThemeName;
    this.currentThemeName = name;
    this.currentTheme = themes[name];
    this.#collaborators.sendIPCEvent("osThemeChange", name, this.lastThemeName);
  }

  /** Call this whenever the stored choice has changed. */
  onSettingsThemeChange(): void {
    this.determineAndApplyTheme();
  }

  /** Stores a choice without applying it. */
  setTheme(choice: ThemeChoice): void {
    const themeName = isThemeName(choice) || choice === "auto" ? choice : this.defaultTheme;
    this.#collaborators.userData.set(recordName, { ...this.#readSetting(), themeName });
  }

  resetThemeToDefault(): void {
    this.setTheme(this.defaultTheme);
  }

  /** Returns the theme that "auto" means at the moment. Only macOS has a system theme that we follow. */
  determineAutoTheme(): ThemeName {
    return this.#isMacOs && this.#collaborators.theme.isDark() ? "theme--dark" : "theme--light";
  }

  listenForThemeChanges(): void {
    if (this.#isMacOs) this.#collaborators.theme.onChange(() => this.onSettingsThemeChange());
  }

  #readSetting(): { themeName: ThemeChoice } {
    return this.#collaborators.userData.get(recordName, { themeName: this.defaultTheme });
  }
}
