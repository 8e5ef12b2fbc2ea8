import type { Progress } from "../helpers/withProgress.ts";
import type { AlertRequest } from "../types/AlertRequest.ts";
import type { ToastRequest } from "../types/ToastRequest.ts";

/** Events that tell windows what to show, and events about the windows themselves. */
export interface WindowEvents {
  goToRoute: [route: string, keepReturnPath?: boolean];
  selectSite: [siteId: string, goToRoute?: boolean, replace?: boolean];
  unselectSite: [siteId: string];
  unselectAllSites: [];
  showToast: [toast: ToastRequest];
  /** An event on the reply channel is the answer. It comes only when the user presses the button. */
  showAlert: [alert: AlertRequest, replyChannel?: string | null];
  revealInFinderNotification: [title: string, body: string, path: string, sound?: boolean];
  refreshTroubleshootingBar: [];
  /** Lets the user choose an archive to import. */
  openImportDialog: [];
  osThemeChange: [themeName: string, previousThemeName: string | null];
  "main-window-ready": [];
  getAttention: [];
  "systemTray:sync": [];
  /** Whether the user accepts the terms of service. */
  "user-consent": [isAccepted: boolean];
  /** From here on, messages between the update window and the main process. */
  "start-update": [];
  "cancel-update": [];
  "update-quit-and-install": [];
  "updater-window-resize": [bounds: { height: number }];
  "move-updater-window-to-top": [];
  "set-updater-window-always-on-top": [isOnTop: boolean];
  "updater-config": [config: { forceUpgrade: boolean }];
  "update-progress": [step: Progress | "processing" | "ready-to-relaunch" | "failed"];
}
