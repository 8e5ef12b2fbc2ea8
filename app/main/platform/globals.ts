import type { ShellWindow } from "../../shell/shell.ts";

/** Global variables of the main process. Services, add-ons and window code use them by these names. */
declare global {
  var mainWindow: ShellWindow | null | undefined;
  var aboutWindow: ShellWindow | null | undefined;
  /** The window with the terms of service. */
  var tosWindow: ShellWindow | null | undefined;
  /** True once the application will certainly quit. Then there are no more questions, and all windows can close. */
  var quitFlags: { willQuitApp: boolean };
  /** True as soon as windows may open. */
  var appReady: boolean;
  var promptQuit: () => Promise<boolean>;
  var beforeQuit: (event: { preventDefault(): void }) => void;
}
