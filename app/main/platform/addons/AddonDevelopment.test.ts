import { expect, test, vi } from "vitest";
import type { Services } from "../../start/Services.ts";
import { AddonDevelopment } from "./AddonDevelopment.ts";

test("the shortcuts follow the setting at once, and act on the window that has the focus", () => {
  const setting = { enabled: false };
  const shortcuts = new Map<string, () => void>();
  const window = { reload: vi.fn<() => void>(), openDevTools: vi.fn<() => void>() };
  const development = new AddonDevelopment(
    {
      desktopShell: {
        shortcuts: {
          register: (accelerator: string, act: () => void) => shortcuts.set(accelerator, act),
          unregister: (accelerator: string) => shortcuts.delete(accelerator),
        },
        windows: { focused: () => window },
      },
      userData: { get: () => setting },
    } as unknown as Services,
    "linux",
  );
  development.init();
  expect(shortcuts.size).toBe(0);
  setting.enabled = true;
  development.init();
  expect([...shortcuts.keys()].sort()).toEqual(["CmdOrCtrl+R", "Ctrl+Shift+I", "F12", "F5"]);
  shortcuts.get("F5")!();
  shortcuts.get("F12")!();
  expect([window.reload.mock.calls.length, window.openDevTools.mock.calls.length]).toEqual([1, 1]);
  setting.enabled = false;
  development.init();
  expect(shortcuts.size).toBe(0);
});
