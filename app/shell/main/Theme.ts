import { spawnSync } from "node:child_process";
import type { DesktopShell } from "../shell.ts";
import { callListener } from "./failures.ts";

const questions: Partial<Record<NodeJS.Platform, { ask: string[]; dark: RegExp }>> = {
  darwin: { ask: ["defaults", "read", "-g", "AppleInterfaceStyle"], dark: /Dark/ },
  linux: { ask: ["gsettings", "get", "org.gnome.desktop.interface", "color-scheme"], dark: /prefer-dark/ },
  win32: {
    ask: ["reg", "query", "HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Themes\\Personalize"],
    dark: /AppsUseLightTheme\s+REG_DWORD\s+0x0/,
  },
};

/** Tells whether the desktop is dark. We ask the system once; after that, the pages report changes. */
export class Theme {
  #isDark: boolean | undefined;
  readonly #listeners = new Set<() => void>();

  readonly isDark: DesktopShell["theme"]["isDark"] = () => {
    this.#isDark ??= askSystem();
    return this.#isDark;
  };

  readonly onChange: DesktopShell["theme"]["onChange"] = (listener) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  report(isDark: boolean): void {
    const hasChanged = this.#isDark !== undefined && this.#isDark !== isDark;
    this.#isDark = isDark;
    if (hasChanged) for (const listener of this.#listeners) callListener(listener);
  }
}

function askSystem(): boolean {
  const question = questions[process.platform];
  if (!question) return false;
  const [program = "", ...args] = question.ask;
  const { stdout } = spawnSync(program, args, { encoding: "utf8", timeout: 2000 });
  return question.dark.test(stdout ?? "");
}
