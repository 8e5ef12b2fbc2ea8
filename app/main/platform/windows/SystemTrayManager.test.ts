import { beforeEach, expect, test, vi } from "vitest";
import type { DesktopShell } from "../../../shell/shell.ts";
import { SystemTrayManager } from "./SystemTrayManager.ts";

let setting: { enabled: boolean };
const destroy = vi.fn<() => void>();
const openTray = vi.fn<DesktopShell["tray"]>(() => ({ destroy }));
const showMainWindow = vi.fn<() => void>();
const quit = vi.fn<() => void>();

const createManager = (platform: string) =>
  new SystemTrayManager({
    desktopShell: { tray: openTray },
    userData: { get: () => setting } as never,
    showMainWindow,
    quit,
    iconPath: "icon.ico",
    platform,
  });

beforeEach(() => {
  vi.clearAllMocks();
  setting = { enabled: true };
});

/** Returns whether the window was hidden instead. */
function close(manager: SystemTrayManager): boolean {
  const [event, window] = [{ preventDefault: vi.fn<() => void>() }, { hide: vi.fn<() => void>() }];
  const isHidden = manager.handleWindowClose(event, window);
  expect([event.preventDefault.mock.calls.length, window.hide.mock.calls.length]).toEqual(isHidden ? [1, 1] : [0, 0]);
  return isHidden;
}

test("with the icon, closing the window keeps the application running, until the user switches it off", () => {
  const manager = createManager("win32");
  expect(close(manager)).toBe(false);
  manager.sync();
  manager.sync();
  expect([openTray.mock.calls.length, close(manager)]).toEqual([1, true]);
  openTray.mock.lastCall![0].menu.at(-1)!.click!();
  expect(showMainWindow.mock.invocationCallOrder[0]).toBeLessThan(quit.mock.invocationCallOrder[0]!);

  setting = { enabled: false };
  expect(close(manager)).toBe(false);
  manager.sync();
  expect([destroy.mock.calls.length, manager.isActive()]).toEqual([1, false]);
});

test.each(["linux", "darwin"])("%s has no such icon", (platform) => {
  const manager = createManager(platform);
  manager.sync();
  expect([openTray.mock.calls.length, close(manager)]).toEqual([0, false]);
});
