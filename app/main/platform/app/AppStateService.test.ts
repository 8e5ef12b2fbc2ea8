import { expect, test, vi } from "vitest";
import { Messages } from "../../../shell/main/Messages.ts";
import type { DesktopShell, SenderEvent } from "../../../shell/shell.ts";
import { AppStateService } from "./AppStateService.ts";
import type { UserData } from "./UserData.ts";

test("changes replace whole members, and the main window hears of those it did not make itself", () => {
  const messages = new Messages();
  const sendIPCEvent = vi.fn<(channel: string, ...args: unknown[]) => void>();
  const appState = new AppStateService({
    desktopShell: { messages } as unknown as DesktopShell,
    sendIPCEvent,
    userData: { get: () => ({ backups: true }) } as unknown as typeof UserData,
  });
  appState.listen();

  appState.setState({ addonStatuses: { a: "x" } });
  appState.setState({ addonStatuses: { b: "y" } });
  expect(sendIPCEvent.mock.calls).toEqual([
    ["appStateService:updated", { addonStatuses: { a: "x" } }],
    ["appStateService:updated", { addonStatuses: { b: "y" } }],
  ]);

  const fromWindow = {} as SenderEvent;
  messages.raise("appStateService:setState", fromWindow, [{ selectedSites: ["abc"] }]);
  expect(sendIPCEvent).toHaveBeenCalledTimes(2);
  messages.raise("appStateService:getState", fromWindow, []);
  expect(fromWindow.returnValue).toEqual({
    siteStatuses: {},
    selectedSites: ["abc"],
    addons: [],
    enabledAddons: { backups: true },
    loadedAddons: [],
    addonStatuses: { b: "y" },
    updatedAddons: [],
  });
});
