import type { AlertRequest } from "../types/AlertRequest.ts";
import type { ToastRequest } from "../types/ToastRequest.ts";

/** What the windows are told to show, and what they tell of themselves. */
export interface WindowEvents {
  goToRoute: [route: string, keepReturnPath?: boolean];
  selectSite: [siteId: string, goToRoute?: boolean, replace?: boolean];
  unselectSite: [siteId: string];
  unselectAllSites: [];
  showToast: [toast: ToastRequest];
  /** The answer, an event on the channel, comes only when the user presses the button. */
  showAlert: [alert: AlertRequest, replyChannel?: string | null];
  revealInFinderNotification: [title: string, body: string, path: string, sound?: boolean];
  refreshTroubleshootingBar: [];
  osThemeChange: [themeName: string, previousThemeName: string | null];
  "main-window-ready": [];
  getAttention: [];
  "systemTray:sync": [];
}
