import type { DesktopShell } from "../../../shell/shell.ts";
import { bringForward } from "./openSmallWindow.ts";

/** Brings any window of the application to the front, for example after a sign-in in the browser. */
export function focusMainWindow({ windows }: Pick<DesktopShell, "windows">): void {
  const window = windows.all().find((each) => !each.isDestroyed());
  if (window) bringForward(window);
}
