import type { ShellWindow } from "../../shell/shell.ts";

/** Variables of the main process that services, add-ons and window code know by these names. */
declare global {
  var mainWindow: ShellWindow | null | undefined;
  /** True once a quit is certain: then nothing asks again and no window refuses to close. */
  var quitFlags: { willQuitApp: boolean };
  /** True as soon as windows may open. */
  var appReady: boolean;
  var promptQuit: () => Promise<boolean>;
  var beforeQuit: (event: { preventDefault(): void }) => void;
}
