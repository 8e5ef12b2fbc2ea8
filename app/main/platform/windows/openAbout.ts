import type { DesktopShell } from "../../../shell/shell.ts";
import { bringForward, openSmallWindow } from "./openSmallWindow.ts";

/** Shows the small window with the version, the terms and the list of third-party software. Only one can be open. */
export function openAbout(desktopShell: DesktopShell): void {
  if (globalThis.aboutWindow) {
    bringForward(globalThis.aboutWindow);
    return;
  }
  const window = openSmallWindow(desktopShell, { page: "about", title: "About", width: 320, height: 375 });
  globalThis.aboutWindow = window;
  window.on("closed", () => {
    globalThis.aboutWindow = null;
  });
}
