import { expect, test } from "vitest";
import { getTerminalOptions, renewBrowser, toStoredTerminal, toTerminalKey } from "./defaultApps.ts";

test.each([
  ["Chrome", "/opt/chrome"],
  ["Edge", "Edge"],
  ["Default", "Default"],
  ["firefox", "firefox"],
])("the browser %s becomes %s", (stored, expected) => {
  const installed = [
    { name: "Firefox", appId: "firefox" },
    { name: "Google Chrome", appId: "/opt/chrome" },
  ];
  const apps = { defaultTerminal: "cmd", defaultBrowser: stored };
  expect(renewBrowser(apps, installed)).toEqual({ ...apps, defaultBrowser: expected });
});

test("only the terminals that are installed can be chosen", () => {
  const choices = (platform: string, installed: string[]) =>
    Object.entries(getTerminalOptions(platform, installed) ?? {})
      .filter(([, { disabled }]) => !disabled)
      .map(([key]) => key);
  expect(choices("darwin", [])).toEqual(["Terminal"]);
  expect(choices("darwin", ["iTerm 2", "Ghostty"])).toEqual(["Terminal", "iTerm", "Ghostty"]);
  expect(choices("win32", ["gitBash"])).toEqual(["cmd", "gitBash"]);
  expect(getTerminalOptions("linux", [])).toBeUndefined();
});

test.each([
  ["iTerm", ["iTerm 2"], "iTerm 2"],
  ["iTerm", ["iTerm"], "iTerm"],
  ["Warp", ["iTerm 2", "Warp"], "Warp"],
])("%s is stored under the name of what is installed, and shown again as chosen", (key, installed, stored) => {
  expect(toStoredTerminal(key, installed)).toBe(stored);
  expect(toTerminalKey(stored)).toBe(key);
});
