export interface Theme {
  default: "light" | "dark";
  label: string;
  browserBackgroundColor: string;
  bodyClass: string;
}

/** The names are stored in settings, so never change them. */
export const themes = {
  "theme--light": {
    default: "light",
    label: "Light",
    browserBackgroundColor: "#ffffff",
    bodyClass: "Theme__Light",
  },
  "theme--dark": {
    default: "dark",
    label: "Dark",
    browserBackgroundColor: "#262727",
    bodyClass: "Theme__Dark",
  },
} as const satisfies Record<string, Theme>;

export type ThemeName = keyof typeof themes;
/** `auto` follows the operating system. */
export type ThemeChoice = ThemeName | "auto";

export function getDefaultThemeChoice(platform: string | undefined): ThemeChoice {
  return platform === "darwin" ? "auto" : "theme--light";
}
