import { afterEach, expect, test } from "vitest";
import { ThemeCop } from "./ThemeCop.ts";

afterEach(() => {
  globalThis.ThemeCop = undefined;
});

function start(platform: NodeJS.Platform, { stored, isDark = false }: { stored?: object; isDark?: boolean }) {
  const records: Record<string, unknown> = { "settings-theme-appearance": stored };
  const system = { isDark, hasChanged: () => {} };
  const events: unknown[][] = [];
  const themeCop = ThemeCop.start({
    platform,
    userData: {
      get: <T>(name: string, defaults: T) => (records[name] ?? defaults) as T,
      set: (name, data) => (records[name] = data),
    },
    sendIPCEvent: (...message: unknown[]) => void events.push(message),
    theme: {
      isDark: () => system.isDark,
      onChange: (listener) => {
        system.hasChanged = listener;
        return () => {};
      },
    },
  });
  return { themeCop, system, events, setting: () => records["settings-theme-appearance"] };
}

test.each([
  ["darwin", { isDark: true }, "theme--dark", { themeName: "auto" }],
  ["darwin", { isDark: false }, "theme--light", { themeName: "auto" }],
  ["darwin", { isDark: true, stored: { themeName: "theme--light" } }, "theme--light", { themeName: "theme--light" }],
  ["linux", { isDark: true }, "theme--light", undefined],
  ["linux", { stored: { themeName: "theme--dark" } }, "theme--dark", { themeName: "theme--dark" }],
  ["linux", { stored: { themeName: "auto", more: 1 } }, "theme--light", { themeName: "theme--light", more: 1 }],
  ["win32", { stored: { themeName: "theme--blue" } }, "theme--light", { themeName: "theme--light" }],
] as const)("on %s with %j starts in %s", (platform, situation, themeName, setting) => {
  const started = start(platform, situation);
  expect(started.themeCop.currentTheme).toBe(started.themeCop.themes[themeName]);
  expect(started.events).toEqual([["osThemeChange", themeName, null]]);
  expect(started.setting()).toEqual(setting);
  expect(ThemeCop.getInstance()).toBe(started.themeCop);
});

test("follows macOS while the choice is auto, and tells of each change once", () => {
  const { themeCop, system, events } = start("darwin", {});
  system.isDark = true;
  system.hasChanged();
  themeCop.onSettingsThemeChange();
  expect(events.slice(1)).toEqual([["osThemeChange", "theme--dark", "theme--light"]]);

  themeCop.setTheme("theme--dark");
  system.isDark = false;
  system.hasChanged();
  expect(events).toHaveLength(2);
});

test("a stored choice waits to be applied", () => {
  const { themeCop, setting } = start("linux", {});
  themeCop.setTheme("theme--dark");
  expect([themeCop.currentThemeName, setting()]).toEqual(["theme--light", { themeName: "theme--dark" }]);
  themeCop.onSettingsThemeChange();
  expect([themeCop.currentThemeName, themeCop.lastThemeName]).toEqual(["theme--dark", "theme--light"]);
});

test("nobody gets the theme before the main process has started it", () => {
  expect(() => ThemeCop.getInstance()).toThrow("ThemeCop needs to be initialized within main before renderer.");
});
