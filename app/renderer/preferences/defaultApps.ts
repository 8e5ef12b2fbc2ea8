import type { OrvelSettings } from "../../shared/constants/settings.ts";
import type { InstalledBrowser } from "../../shared/types/InstalledBrowser.ts";
import type { TarnSelectOption } from "../_components/menus/TarnSelect.tsx";

type DefaultApps = OrvelSettings["default-apps"];

/** What earlier versions stored, and the names under which these browsers are found today. */
const oldBrowsers: Partial<Record<string, readonly string[]>> = {
  Chrome: ["Chrome", "Google Chrome"],
  Firefox: ["Firefox"],
  Edge: ["Edge", "Microsoft Edge"],
  Safari: ["Safari"],
};

/** Earlier versions stored a browser's name. If that browser is installed, its id takes the place of the name. */
export function renewBrowser(apps: DefaultApps, installed: readonly InstalledBrowser[]): DefaultApps {
  const browser = installed.find(({ name }) => oldBrowsers[apps.defaultBrowser]?.includes(name));
  return browser ? { ...apps, defaultBrowser: browser.appId } : apps;
}

/** The terminals that a site shell can open in, by key. On other systems, the user has no choice. */
export function getTerminalOptions(
  platform: string,
  installed: readonly string[],
): Record<string, TarnSelectOption> | undefined {
  const option = (label: string, ...names: string[]) => ({
    label,
    disabled: !names.some((name) => installed.includes(name)),
  });
  if (platform === "win32") {
    return { cmd: { label: "Command prompt (Cmd)" }, gitBash: option("Git Bash", "gitBash") };
  }
  if (platform !== "darwin") return undefined;
  return {
    Terminal: { label: "Terminal.app" },
    iTerm: option("iTerm", "iTerm", "iTerm 2"),
    Hyper: option("Hyper", "Hyper"),
    Warp: option("Warp", "Warp"),
    Ghostty: option("Ghostty", "Ghostty"),
  };
}

/** The application's name depends on its version, and the setting has to be the name. */
export function toStoredTerminal(key: string, installed: readonly string[]): string {
  return key === "iTerm" && installed.includes("iTerm 2") ? "iTerm 2" : key;
}

export function toTerminalKey(stored: string): string {
  return stored === "iTerm 2" ? "iTerm" : stored;
}
