import type { IpcEvents } from "../../../shared/ipc/messages.ts";
import type { DesktopShell, ShellWindow, WindowOptions } from "../../../shell/shell.ts";
import { ThemeCop } from "../theme/ThemeCop.ts";

/** Opens a window of a fixed size that follows the theme, such as About. */
export function openSmallWindow(
  { messages, windows }: Pick<DesktopShell, "messages" | "windows">,
  options: Pick<WindowOptions, "page" | "title" | "width" | "height">,
): ShellWindow {
  const backgroundColor = ThemeCop.getInstance().currentTheme.browserBackgroundColor;
  const window = windows.open({ ...options, resizable: false, backgroundColor });
  // Events for all windows only reach the main window.
  const followTheme = (_event: unknown, ...change: IpcEvents["osThemeChange"]) =>
    window.send("osThemeChange", ...change);
  messages.on("osThemeChange", followTheme);
  window.on("closed", () => messages.off("osThemeChange", followTheme));
  return window;
}

export function bringForward(window: ShellWindow): void {
  if (window.isMinimized()) window.restore();
  window.show();
  window.focus();
}
