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
  /** Windows read the theme from it, too. */
  var ThemeCop: ThemeCop | undefined;
}

const recordName = getSettingsRecordName("theme-appearance");

function isThemeName(name: string): name is ThemeName {
  return Object.hasOwn(themes, name);
}

/** Keeps the theme in force: the user's choice, which may be to follow the system. */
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

  /** Makes the one instance of the application, with its theme applied. */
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

  /** Brings the theme in line with the stored choice and tells everyone when that changes it. */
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

  /** To be called whenever the stored choice has changed. */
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

  /** What following the system means now. Only macOS is followed. */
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
